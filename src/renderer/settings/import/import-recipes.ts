import type { Recipe } from '../../../shared/protocol/recipes.ts'
import { listRecipes, parseRecipeText, saveRecipe } from '../../engine/recipes/recipes-client.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'
import { type AskToReplace, importRows, type MarkRow } from './import-rows.ts'
import type { RecipeFile } from './marlo-folder.ts'

export const recipeRowKey = ({ fileName }: RecipeFile) => `recipe:${fileName}`

async function readRecipe(path: string): Promise<Recipe> {
  const { found, file, error } = await window.desktopBridge.readFile(path)
  if (!found) throw new Error(`The file could not be read: ${error}`)
  if (!file.trim()) throw new Error('The file is empty.')
  return answerInTime(parseRecipeText(file))
}

/**
 * For each title, the id of the saved recipe that it replaces, or null. The last saved ones of a title are taken, and
 * none twice: files with the same title are all kept, and importing them again does not make them more.
 */
export function idsToReplace(
  titles: readonly (string | undefined)[],
  saved: readonly { id: string; recipe: { title: string } }[],
): (string | null)[] {
  return titles.map((title, index) => {
    const countIn = (some: typeof titles) => some.filter((other) => other === title).length
    const namesakes = saved.filter(({ recipe }) => recipe.title === title).slice(-countIn(titles))
    return namesakes[countIn(titles.slice(0, index))]?.id ?? null
  })
}

/** Nothing comes of it when the person declines. */
export async function importRecipes(
  dir: string,
  files: readonly RecipeFile[],
  mark: MarkRow,
  askToReplace: AskToReplace,
): Promise<{ done: number; failed: number } | undefined> {
  const saved = await answerInTime(listRecipes()).catch(() => [])
  // The question names titles, so all files are read before any is saved. A failure waits for its row's turn.
  const read: { file: RecipeFile; recipe: Promise<Recipe>; title?: string }[] = []
  for (const file of files) {
    const recipe = readRecipe(`${dir}/recipes/${file.fileName}`)
    read.push({ file, recipe, title: (await recipe.catch(() => undefined))?.title })
  }
  const titles = read.map(({ title }) => title)
  const ids = idsToReplace(titles, saved)
  const replaced = saved.filter(({ id }) => ids.includes(id)).map(({ recipe }) => recipe.title)
  if (replaced.length > 0 && !(await askToReplace(replaced))) return

  const rows = read.map((row, index) => ({ ...row, id: ids[index] }))
  return importRows(
    rows,
    ({ file }) => recipeRowKey(file),
    mark,
    async ({ recipe, id }) => void (await answerInTime(saveRecipe(await recipe, id))),
  )
}
