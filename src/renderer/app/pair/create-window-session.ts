import type { Recipe } from '../../../shared/protocol/recipes.ts'
import { getEngineClient } from '../../engine/connection/engine-connection.ts'
import { isRecipeParamsCancelledError } from '../../engine/engine-error.ts'
import { type NewSessionOptions, newSessionWithExtensions } from '../../engine/sessions/new-session.ts'
import type { SessionRecord } from '../../engine/sessions/session-record.ts'
import { isRecipeTrusted, rememberTrustedRecipe } from '../../recipes/trust/recipe-trust.ts'

/** The recipe for which this window was opened. */
const windowRecipe = () => ({
  recipeDeeplink: window.appConfig.get('recipeDeeplink'),
  recipeId: window.appConfig.get('recipeId'),
})

/** Where the window's recipe is started: its first place, while that names no chat. Null once there is nothing to start. */
let recipePlace: string | null | undefined = /^#\/pair\b(?!.*resumeSessionId)/.test(window.location.hash)
  ? undefined
  : null

export function startsWindowRecipe(place: string): boolean {
  const { recipeDeeplink, recipeId } = windowRecipe()
  if (!recipeDeeplink && !recipeId) return false
  if (recipePlace === undefined) recipePlace = place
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
  recipePlace = null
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
