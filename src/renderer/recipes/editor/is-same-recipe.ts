import { isRecord } from '../../../shared/is-record.ts'
import type { Recipe } from '../../../shared/protocol/recipes.ts'
import { buildRecipeFromForm } from './form/build-recipe-from-form.ts'
import { recipeToFormValues } from './form/recipe-form-values.ts'

function sortKeys(_key: string, value: unknown) {
  if (!isRecord(value)) return value
  const said = Object.entries(value).filter(([, member]) => member !== null)
  return Object.fromEntries(said.sort(([a], [b]) => (a < b ? -1 : 1)))
}

function serializeRecipe(recipe: Recipe): string {
  const { extensions, ...saved } = buildRecipeFromForm(recipeToFormValues(recipe), recipe)
  return JSON.stringify({ ...saved, extensions: extensions ?? [] }, sortKeys)
}

/**
 * Whether two recipes would be the same after saving. Copies of a recipe from a link, a file or a session may differ in
 * their empty properties and in the order of their properties.
 */
export const isSameRecipe = (a: Recipe, b: Recipe): boolean =>
  a.title === b.title && serializeRecipe(a) === serializeRecipe(b)
