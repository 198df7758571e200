import type { Recipe } from '../../../shared/protocol/recipes.ts'
import { getEngineClient } from '../../engine/connection/engine-connection.ts'
import { isRecipeParamsCancelledError } from '../../engine/engine-error.ts'
import { isRecipeTrusted, rememberTrustedRecipe } from '../../engine/recipes/recipe-trust.ts'
import { type NewSessionOptions, newSessionWithExtensions } from '../../engine/sessions/new-session.ts'
import type { SessionRecord } from '../../engine/sessions/session-record.ts'

/** The recipe for which this window was opened. */
const windowRecipe = () => ({
  recipeDeeplink: window.appConfig.get('recipeDeeplink'),
  recipeId: window.appConfig.get('recipeId'),
})

/** A window that is loaded anew shows the chat that came of its recipe, and starts no other. */
let isRecipeDue = /^#\/pair\b(?!.*resumeSessionId)/.test(window.location.hash)
/** Where it is started; places that the person goes to meanwhile have nothing to do with it. */
let recipePlace: string | undefined

export function startsWindowRecipe(place: string): boolean {
  const { recipeDeeplink, recipeId } = windowRecipe()
  if (!isRecipeDue || (!recipeDeeplink && !recipeId)) return false
  recipePlace ??= place
  return recipePlace === place
}

/** Without it nobody could be asked to trust it, so a recipe that cannot be read is not started. */
async function readWindowRecipe(workingDir: string): Promise<Recipe> {
  const { recipeDeeplink, recipeId } = windowRecipe()
  const { marlo } = await getEngineClient()
  if (recipeDeeplink) return (await marlo.recipesDecode_unstable({ deeplink: recipeDeeplink })).recipe
  const { recipes } = await marlo.recipesList_unstable({ working_dir: workingDir })
  const found = recipes.find(({ id }) => id === recipeId)
  if (!found) throw new Error(`The recipe ${recipeId} could not be found.`)
  return found.recipe
}

/** Nothing when the person gives the recipe up. */
export async function createWindowSession(
  workingDir: string,
  { withRecipe, ...options }: NewSessionOptions & { withRecipe: boolean },
): Promise<SessionRecord | undefined> {
  if (!withRecipe) return newSessionWithExtensions(workingDir, options)
  const session = await startRecipe(workingDir, options)
  isRecipeDue = false
  return session
}

async function startRecipe(workingDir: string, options: NewSessionOptions): Promise<SessionRecord | undefined> {
  if (!(await isRecipeTrusted(await readWindowRecipe(workingDir)))) return
  try {
    const session = await newSessionWithExtensions(workingDir, { ...options, ...windowRecipe() })
    // The engine may have completed the recipe, which makes another one of it.
    if (session.recipe) await rememberTrustedRecipe(session.recipe)
    return session
  } catch (error) {
    if (!isRecipeParamsCancelledError(error)) throw error
  }
}
