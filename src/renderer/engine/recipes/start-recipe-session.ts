import { withoutHiddenCharacters } from '../../../shared/hidden-characters.ts'
import { isRecipeParamsCancelledError } from '../engine-error.ts'
import { type NewSessionOptions, newSessionWithExtensions } from '../sessions/new-session.ts'
import type { SessionRecord } from '../sessions/session-record.ts'
import { recordOf, rememberTrustedRecipe, trustedAsItIs } from './recipe-trust.ts'
import { type ShownRecipe, shownInChat } from './shown-recipe.ts'

/** The words of a recipe, whatever an engine has made of its empty members and its hidden characters. */
const wordsOf = (given: object) =>
  JSON.stringify(withoutHiddenCharacters(given), (_name, value) =>
    value === null || value === '' || (Array.isArray(value) && value.length === 0) ? undefined : value,
  )

/** Whether a chat runs what the person was shown. An engine may not tell its sub-recipes. */
const isAsShown = (shown: ShownRecipe, { recipe, subRecipes = shown.subRecipes }: ShownRecipe) =>
  wordsOf(recordOf({ recipe, subRecipes })) === wordsOf(recordOf({ ...shown, folder: undefined }))

/**
 * The session of the recipe that `options` name, once the person trusts it. `read` gives that recipe as it is now.
 * Otherwise the answer says what they turned down: the recipe, or the question for its parameters.
 */
export async function startRecipeSession(
  workingDir: string,
  read: () => Promise<ShownRecipe>,
  options: NewSessionOptions,
): Promise<SessionRecord | 'not-trusted' | 'cancelled'> {
  const shown = await trustedAsItIs(read)
  if (!shown) return 'not-trusted'
  try {
    const session = await newSessionWithExtensions(workingDir, options)
    const started = shownInChat(session)
    // What changed on the way is asked about in the chat, before it begins.
    if (started && isAsShown(shown, started)) await rememberTrustedRecipe(started)
    return session
  } catch (error) {
    if (isRecipeParamsCancelledError(error)) return 'cancelled'
    throw error
  }
}

/** What a recipe's chat sends by itself. */
export const recipeFirstMessage = ({ recipe }: SessionRecord) =>
  recipe?.prompt ? { msg: recipe.prompt, images: [] } : undefined
