import type { Recipe } from '../../../shared/protocol/recipes.ts'
import { isRecipeParamsCancelledError } from '../engine-error.ts'
import { type NewSessionOptions, newSessionWithExtensions } from '../sessions/new-session.ts'
import type { SessionRecord } from '../sessions/session-record.ts'
import { isTrustedAsItIs, rememberTrustedRecipe } from './recipe-trust.ts'

/**
 * The session of the recipe that `options` name, once the person trusts it. `read` gives that recipe as it is now.
 * Otherwise the answer says what they turned down: the recipe, or the question for its parameters.
 */
export async function startRecipeSession(
  workingDir: string,
  read: () => Promise<Recipe>,
  options: NewSessionOptions,
): Promise<SessionRecord | 'not-trusted' | 'cancelled'> {
  if (!(await isTrustedAsItIs(read))) return 'not-trusted'
  try {
    const session = await newSessionWithExtensions(workingDir, options)
    // The engine may have completed the recipe, which makes another one of it.
    if (session.recipe) await rememberTrustedRecipe(session.recipe)
    return session
  } catch (error) {
    if (isRecipeParamsCancelledError(error)) return 'cancelled'
    throw error
  }
}

/** What a recipe's chat sends by itself. */
export const recipeFirstMessage = ({ recipe }: SessionRecord) =>
  recipe?.prompt ? { msg: recipe.prompt, images: [] } : undefined
