import { withTimeLimit } from '../../../shared/time/time-limit.ts'
import { createStore } from '../../stores/create-store.ts'
import { scanRecipe } from './recipes-client.ts'
import type { ShownRecipe } from './shown-recipe.ts'

/** Whether a recipe holds characters that nobody sees, as far as that could be found out. */
export type RecipeCheck = 'clean' | 'hidden-characters' | 'not-checked'

interface TrustQuestion {
  shown: ShownRecipe
  /** Absent while the recipe is checked. */
  check?: RecipeCheck
  answer: (isTrusted: boolean) => void
}

const CHECK_LIMIT_MS = 10_000

/** The recipes about which the person is asked, one after another. */
export const trustQuestions = createStore<readonly TrustQuestion[]>([])

async function checkRecipe({ recipe, subRecipes = [] }: ShownRecipe): Promise<RecipeCheck> {
  const recipes = [recipe, ...subRecipes.filter((text) => typeof text !== 'string')]
  const scanned = Promise.all(recipes.map(scanRecipe))
  return withTimeLimit(scanned, CHECK_LIMIT_MS, 'The check took too long').then(
    (scans) => (scans.some(({ has_security_warnings }) => has_security_warnings) ? 'hidden-characters' : 'clean'),
    () => 'not-checked',
  )
}

/**
 * By what it is known again. Most recipes are all that is shown, and are remembered as they always were. A file that
 * holds no sub-recipe says nothing, wherever it is missing.
 */
export function recordOf({ recipe, subRecipes, folder }: ShownRecipe): object {
  if (!subRecipes && folder === undefined) return recipe
  return { recipe, subRecipes: subRecipes?.map((text) => (typeof text === 'string' ? null : text)), folder }
}

/** Whether the person has trusted this very recipe before. Nobody is asked. */
export const isRecipeAccepted = (shown: ShownRecipe) =>
  window.desktopBridge.hasAcceptedRecipeBefore(recordOf(shown)).catch((error) => {
    console.warn('Failed to look up a recipe:', error)
    return false
  })

/** From now on the person is not asked about this recipe, nor about one from a link when it is started from the list. */
export async function rememberTrustedRecipe(shown: ShownRecipe): Promise<void> {
  const { folder, ...anywhere } = shown
  const trusted = folder === undefined ? [shown] : [shown, anywhere]
  await Promise.all(trusted.map((one) => window.desktopBridge.recordRecipeHash(recordOf(one)))).catch((error) =>
    console.warn('Failed to remember a trusted recipe:', error),
  )
}

/**
 * Whether a recipe may run: the person has accepted it before, or does so now. Ask before anything is made from it, for
 * a session starts the programs that its recipe names.
 */
export async function isRecipeTrusted(shown: ShownRecipe): Promise<boolean> {
  if (await isRecipeAccepted(shown)) return true
  const isTrusted = await new Promise<boolean>((resolve) => {
    const answer = (isTrusted: boolean) => {
      trustQuestions.set(trustQuestions.get().filter((question) => question.answer !== answer))
      resolve(isTrusted)
    }
    trustQuestions.set([...trustQuestions.get(), { shown, answer }])
    void checkRecipe(shown).then((check) => {
      const questions = trustQuestions.get()
      trustQuestions.set(questions.map((question) => (question.answer === answer ? { ...question, check } : question)))
    })
  })
  if (isTrusted) await rememberTrustedRecipe(shown)
  return isTrusted
}

/**
 * The recipe that the person trusts, or nothing. For what the engine reads by itself: a file may change while the
 * question stands, and then it is asked anew.
 */
export async function trustedAsItIs(read: () => Promise<ShownRecipe>): Promise<ShownRecipe | undefined> {
  const shown = await read()
  if (await isRecipeAccepted(shown)) return shown
  if (!(await isRecipeTrusted(shown))) return undefined
  return JSON.stringify(await read()) === JSON.stringify(shown) ? shown : trustedAsItIs(read)
}
