import { anyIncludes } from '../../../shared/any-includes.ts'
import type { SavedRecipe } from '../../../shared/protocol/recipes.ts'

export function filterRecipes(recipes: readonly SavedRecipe[], term: string): SavedRecipe[] {
  return recipes.filter(({ recipe, slash_command }) =>
    anyIncludes([recipe.title, recipe.description, slash_command], term),
  )
}
