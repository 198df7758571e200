import type { Recipe, SavedRecipe } from '../../../shared/protocol/recipes.ts'
import { currentWorkingDir } from '../../engine/current-working-dir.ts'
import { trustedAsItIs } from '../../engine/recipes/recipe-trust.ts'
import {
  listRecipes,
  parseRecipeText,
  saveRecipe,
  scheduleRecipe,
  setRecipeSlashCommand,
} from '../../engine/recipes/recipes-client.ts'
import { toShow } from '../../engine/recipes/shown-recipe.ts'
import { scheduledFolderOf } from '../../engine/schedules/schedules-client.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'
import { type AskToReplace, importRows, type MarkRow, type RowState } from './import-rows.ts'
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

const fileName = (path: string) => path.split(/[/\\]/).at(-1)

/** Whether a schedule or a command runs what stands in a recipe's file, itself or as a sub-recipe of another. */
export function runsUnasked({ id, file_path }: SavedRecipe, all: readonly SavedRecipe[]): boolean {
  const calls = ({ recipe }: SavedRecipe) =>
    recipe.sub_recipes?.some(({ path }) => fileName(path) === fileName(file_path)) ?? false
  return all.some((saved) => (saved.schedule_cron || saved.slash_command) && (saved.id === id || calls(saved)))
}

/** What is run unasked has to be trusted before it takes its place. */
async function replaceRecipe(recipe: Recipe, id: string): Promise<RowState | undefined> {
  const all = await answerInTime(listRecipes())
  const saved = all.find((one) => one.id === id)
  if (!saved) throw new Error(`The recipe ${id} could not be found.`)
  const { file_path: file, schedule_cron: cron, slash_command: command } = saved
  if (runsUnasked(saved, all)) {
    const folder = (await answerInTime(scheduledFolderOf(file))) || currentWorkingDir()
    if (!(await trustedAsItIs(() => toShow(recipe, { folder, file })))) return { status: 'kept' }
  }
  await answerInTime(saveRecipe(recipe, id))
  if (!recipe.sub_recipes?.length) return
  // Saving says nothing of the sub-recipes. These were shown as well, and run as they are now.
  if (cron) await answerInTime(scheduleRecipe(id, cron))
  if (command) await answerInTime(setRecipeSlashCommand(id, command))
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
    async ({ recipe, id }) => {
      if (id) return replaceRecipe(await recipe, id)
      await answerInTime(saveRecipe(await recipe))
    },
  )
}
