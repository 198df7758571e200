import { withoutHiddenCharacters } from '../../../shared/hidden-characters.ts'
import type { Recipe, SubRecipeText } from '../../../shared/protocol/recipes.ts'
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

/** Whether a command of the recipe names a file of the folder where it runs: in another folder that is another program. */
export function startsInFolder(recipe: Recipe, folder: string): Promise<boolean> {
  const extensions = withoutHiddenCharacters(recipe).extensions ?? []
  const commands = extensions.flatMap((extension) => {
    if (extension.type !== 'stdio') return []
    const { cmd, args, cwd } = extension
    return { cmd, args, cwd }
  })
  return window.desktopBridge.namesFileIn(folder, commands)
}

export async function toShow(recipe: Recipe, { folder, file, isFromLink }: RecipePlace): Promise<ShownRecipe> {
  return {
    recipe,
    ...(recipe.sub_recipes?.length && { subRecipes: await readSubRecipes(recipe, folder, file) }),
    ...((isFromLink || (await startsInFolder(recipe, folder))) && { folder }),
  }
}

/** A saved recipe, as its file is now. */
export async function savedToShow(id: string, folder: string): Promise<ShownRecipe> {
  const { recipe, file_path: file } = await readSavedRecipe(id)
  return toShow(recipe, { folder, file })
}

/** What a chat runs. An engine that does not tell its sub-recipes reads their files when it calls them. */
export async function shownInChat(session: SessionRecord): Promise<ShownRecipe | undefined> {
  const { recipe, sub_recipes: subRecipes, working_dir: folder } = session
  if (!recipe) return undefined
  return {
    recipe,
    ...(subRecipes?.length && { subRecipes }),
    ...((await startsInFolder(recipe, folder)) && { folder }),
  }
}
