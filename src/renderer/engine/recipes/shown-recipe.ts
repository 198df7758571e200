import { withoutHiddenCharacters } from '../../../shared/hidden-characters.ts'
import { isAbsolutePath } from '../../../shared/is-absolute-path.ts'
import type { Recipe, SubRecipeText } from '../../../shared/protocol/recipes.ts'
import { isWindowsPlatform } from '../extensions/command-line.ts'
import type { SessionRecord } from '../sessions/session-record.ts'
import { readSavedRecipe, readSubRecipes } from './recipes-client.ts'

/** A recipe with all that decides what it does here. Trust is given to the whole. */
export interface ShownRecipe {
  recipe: Recipe
  /** In the order of its `sub_recipes`. */
  subRecipes?: SubRecipeText[]
  /** Where it runs, if that takes a trust of its own: what was trusted elsewhere does not count there. */
  folder?: string
}

export interface RecipePlace {
  /** Where it runs. */
  folder: string
  /** Where it is saved, if it is. */
  file?: string
  /** Whoever wrote the link chooses the moment, and the folder is whichever was used last. */
  isFromLink?: boolean
}

/** Whether one of its servers starts the folder where it runs, or works there: in another folder that is another program. */
export const startsFolder = (recipe: Recipe): boolean =>
  (withoutHiddenCharacters(recipe).extensions ?? []).some((extension) => {
    if (extension.type !== 'stdio') return false
    const { args = [], cwd } = extension
    // A runner's own word, as in "go run .", is not what it starts.
    const started = args.find((word) => !/^(?:-|(?:run|exec|start)$)/.test(word)) ?? ''
    // Elsewhere "c:" is the name of a folder.
    const isOfFolder = !!cwd && !(isWindowsPlatform() ? isAbsolutePath(cwd) : cwd.startsWith('/'))
    return isOfFolder || /^\.\.?(?:[/\\]|$)/.test(started)
  })

export async function toShow(recipe: Recipe, { folder, file, isFromLink }: RecipePlace): Promise<ShownRecipe> {
  return {
    recipe,
    ...(recipe.sub_recipes?.length && { subRecipes: await readSubRecipes(recipe, folder, file) }),
    ...((isFromLink || startsFolder(recipe)) && { folder }),
  }
}

/** A saved recipe, as its file is now. */
export async function savedToShow(id: string, folder: string): Promise<ShownRecipe> {
  const { recipe, file_path: file } = await readSavedRecipe(id)
  return toShow(recipe, { folder, file })
}

/** What a chat runs. An engine that does not tell its sub-recipes reads their files when it calls them. */
export const shownInChat = ({ recipe, sub_recipes: subRecipes, working_dir: folder }: SessionRecord) =>
  recipe && {
    recipe,
    ...(subRecipes?.length && { subRecipes }),
    ...(startsFolder(recipe) && { folder }),
  }
