import type { Recipe } from '../../../shared/protocol/recipes.ts'
import { recipeWithoutSecrets } from '../../../shared/recipe-without-secrets.ts'
import { buildRecipeDeepLink, recipeToYaml } from '../../engine/recipes/recipes-client.ts'

/* The forms in which a recipe leaves this computer. */

export const sharedRecipeLink = (recipe: Recipe): Promise<string> => buildRecipeDeepLink(recipeWithoutSecrets(recipe))

/** For the clipboard and for a file. */
export const sharedRecipeYaml = (recipe: Recipe): Promise<string> => recipeToYaml(recipeWithoutSecrets(recipe))
