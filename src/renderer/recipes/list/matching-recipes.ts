import { anyHolds } from '../../../shared/any-holds.ts'
import type { SavedRecipe } from '../../../shared/protocol/recipes.ts'

export function matchingRecipes(recipes: readonly SavedRecipe[], term: string): SavedRecipe[] {
  return recipes.filter(({ recipe, slash_command }) =>
    anyHolds([recipe.title, recipe.description, slash_command], term),
  )
}
