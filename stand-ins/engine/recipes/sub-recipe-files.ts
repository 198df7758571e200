import { dirname, resolve } from 'node:path'
import { readTextFile } from '../../../src/main/files/guarded-read.ts'
import { expandHome } from '../../../src/main/folders/path-roots.ts'
import { withoutHiddenCharacters } from '../../../src/shared/hidden-characters.ts'
import { isOnOtherComputer, notAsked } from '../../../src/shared/other-computer.ts'
import type { Recipe, SavedRecipe, SubRecipe, SubRecipeText } from '../../../src/shared/protocol/recipes.ts'
import { parseRunnableRecipe } from '../world/recipe-text.ts'

/** Where a recipe is saved, if it is, and where it runs. */
export interface RecipePlace {
  recipeFile?: string
  cwd: string
}

/** Of all together: more than people write. */
const MOST_BYTES = 1024 * 1024

const folderOf = ({ recipeFile, cwd }: RecipePlace) => (recipeFile ? dirname(recipeFile) : cwd)

export const subRecipeFile = (place: RecipePlace, { path }: SubRecipe) =>
  resolve(folderOf(place), String(expandHome(withoutHiddenCharacters(path))))

/** Whether a saved recipe has what is saved in `file` as a sub-recipe. */
export const callsFile = ({ recipe, file_path: recipeFile }: Pick<SavedRecipe, 'recipe' | 'file_path'>, file: string) =>
  recipe.sub_recipes?.some((sub) => subRecipeFile({ recipeFile, cwd: '' }, sub) === file) ?? false

/** Only what concerns a model counts, so no such file starts a program or calls further recipes. */
function toldOf({ version, title, description, instructions, prompt, parameters, settings, response }: Recipe): Recipe {
  return { version, title, description, instructions, prompt, parameters, settings, response }
}

/**
 * They are read once, when their recipe starts, and run as they were then: what is written there later gets past nobody
 * who looked at them.
 */
export function readSubRecipes({ sub_recipes }: Recipe, place: RecipePlace): SubRecipeText[] {
  let room = MOST_BYTES
  return (sub_recipes ?? []).map((sub) => {
    const path = subRecipeFile(place, sub)
    if (isOnOtherComputer(path, folderOf(place))) return notAsked(path)
    let text: string | undefined
    try {
      text = readTextFile(path, room)
    } catch (error) {
      return (error as Error).message
    }
    if (text === undefined) return `The file of this sub-recipe is not there: ${path}`
    room -= text.length
    try {
      return toldOf(parseRunnableRecipe(text))
    } catch {
      // What is wrong with it would quote a file that may be anything.
      return `The file of this sub-recipe holds no recipe: ${path}`
    }
  })
}
