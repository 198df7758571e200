import type { SavedRecipe } from '../../../shared/protocol/recipes.ts'

export function matchingRecipes(recipes: readonly SavedRecipe[], term: string): SavedRecipe[] {
  const wanted = term.toLowerCase()
  return recipes.filter(({ recipe, slash_command }) =>
    [recipe.title, recipe.description, slash_command].some((text) => (text ?? '').toLowerCase().includes(wanted)),
  )
}
