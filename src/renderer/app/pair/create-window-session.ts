import { getEngineClient } from '../../engine/connection/engine-connection.ts'
import { type ShownRecipe, savedToShow, toShow } from '../../engine/recipes/shown-recipe.ts'
import { startRecipeSession } from '../../engine/recipes/start-recipe-session.ts'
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
async function readWindowRecipe(folder: string): Promise<ShownRecipe> {
  const { recipeDeeplink, recipeId = '' } = windowRecipe()
  if (!recipeDeeplink) return savedToShow(recipeId, folder)
  const { marlo } = await getEngineClient()
  const { recipe } = await marlo.recipesDecode_unstable({ deeplink: recipeDeeplink })
  return toShow(recipe, { folder, isFromLink: true })
}

/** Nothing when the person gives the recipe up. */
export async function createWindowSession(
  workingDir: string,
  { withRecipe, ...options }: NewSessionOptions & { withRecipe: boolean },
): Promise<SessionRecord | undefined> {
  if (!withRecipe) return newSessionWithExtensions(workingDir, options)
  const read = () => readWindowRecipe(workingDir)
  const started = await startRecipeSession(workingDir, read, { ...options, ...windowRecipe() })
  isRecipeDue = false
  return typeof started === 'string' ? undefined : started
}
