import type { Recipe, RecipeParameter } from '../../../src/shared/protocol/recipes.ts'
import type { RecipeValues } from '../../../src/shared/substitute-recipe-parameters.ts'
import type { Connection } from '../connection.ts'
import { refused } from '../failures.ts'

export const isNeeded = (parameter: RecipeParameter) => parameter.requirement !== 'optional' && !parameter.default

/** The given values, and for the other parameters their defaults. */
export function withDefaults({ parameters }: Recipe, given: RecipeValues = {}): Record<string, string> {
  const defaults = (parameters ?? []).map(({ key, default: preset }) => [key, preset ?? ''])
  return { ...Object.fromEntries(defaults), ...given }
}

/** The values that a recipe has without anybody. What it needs beside them stays open in its texts. */
export const presetValues = ({ parameters }: Recipe) =>
  Object.fromEntries((parameters ?? []).flatMap((known) => (isNeeded(known) ? [] : [[known.key, known.default ?? '']])))

/** As `withDefaults`, but refused when something that is needed is not given. */
export function completeValues(recipe: Recipe, given: RecipeValues = {}): Record<string, string> {
  const values = withDefaults(recipe, given)
  const missing = recipe.parameters?.find((parameter) => isNeeded(parameter) && !values[parameter.key])
  if (missing) throw refused(`The recipe needs a value for “${missing.key}”.`)
  return values
}

/** Refuses a recipe that cannot run without a person. */
export function checkSchedulable({ parameters }: Recipe) {
  const names = parameters?.filter(isNeeded).map(({ key }) => `“${key}”`) ?? []
  if (names.length === 0) return
  const [what, them] = names.length > 1 ? ['parameters', 'each'] : ['parameter', 'it']
  throw refused(
    `A scheduled run has nobody to ask for the ${what} ${new Intl.ListFormat('en').format(names)}. Make ${them} optional and give it a default value.`,
  )
}

/** What the person fills in, or without one the defaults. Nothing when the question is put away. */
export async function askForValues(
  sessionId: string,
  recipe: Recipe,
  person: Pick<Connection, 'ask'> | undefined,
  signal?: AbortSignal,
): Promise<Record<string, string> | undefined> {
  const { parameters } = recipe
  if (!person || !parameters?.length) return completeValues(recipe)
  const answer = await person.ask('_marlo/unstable/session/recipe/request-params', { sessionId, parameters }, signal)
  return answer.action === 'cancel' ? undefined : completeValues(recipe, answer.values)
}
