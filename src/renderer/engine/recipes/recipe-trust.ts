import type { Recipe } from '../../../shared/protocol/recipes.ts'
import { withTimeLimit } from '../../../shared/time/time-limit.ts'
import { createStore } from '../../stores/create-store.ts'
import { scanRecipe } from './recipes-client.ts'

/** Whether a recipe holds characters that nobody sees, as far as that could be found out. */
export type RecipeCheck = 'clean' | 'hidden-characters' | 'not-checked'

export interface TrustQuestion {
  recipe: Recipe
  /** Absent while the recipe is checked. */
  check?: RecipeCheck
  answer: (isTrusted: boolean) => void
}

const CHECK_LIMIT_MS = 10_000

/** The recipes about which the person is asked, one after another. */
export const trustQuestions = createStore<readonly TrustQuestion[]>([])

const checkRecipe = (recipe: Recipe): Promise<RecipeCheck> =>
  withTimeLimit(scanRecipe(recipe), CHECK_LIMIT_MS, 'The check took too long').then(
    ({ has_security_warnings }) => (has_security_warnings ? 'hidden-characters' : 'clean'),
    () => 'not-checked',
  )

/** Whether the person has trusted this very recipe before. Nobody is asked. */
export const isRecipeAccepted = (recipe: Recipe) =>
  window.desktopBridge.hasAcceptedRecipeBefore(recipe).catch((error) => {
    console.warn('Failed to look up a recipe:', error)
    return false
  })

/** From now on the person is not asked about this recipe. */
export const rememberTrustedRecipe = (recipe: Recipe) =>
  window.desktopBridge
    .recordRecipeHash(recipe)
    .catch((error) => console.warn('Failed to remember a trusted recipe:', error))

/**
 * Whether a recipe may run: the person has accepted it before, or does so now. Ask before anything is made from it, for
 * a session starts the programs that its recipe names.
 */
export async function isRecipeTrusted(recipe: Recipe): Promise<boolean> {
  if (await isRecipeAccepted(recipe)) return true
  const isTrusted = await new Promise<boolean>((resolve) => {
    const answer = (isTrusted: boolean) => {
      trustQuestions.set(trustQuestions.get().filter((question) => question.answer !== answer))
      resolve(isTrusted)
    }
    trustQuestions.set([...trustQuestions.get(), { recipe, answer }])
    void checkRecipe(recipe).then((check) => {
      const questions = trustQuestions.get()
      trustQuestions.set(questions.map((question) => (question.answer === answer ? { ...question, check } : question)))
    })
  })
  if (isTrusted) await rememberTrustedRecipe(recipe)
  return isTrusted
}

/** For a recipe that the engine reads by itself. Its file may change while the question stands: then it is asked anew. */
export async function isTrustedAsItIs(read: () => Promise<Recipe>): Promise<boolean> {
  const shown = await read()
  if (await isRecipeAccepted(shown)) return true
  if (!(await isRecipeTrusted(shown))) return false
  return JSON.stringify(await read()) === JSON.stringify(shown) || isTrustedAsItIs(read)
}
