import { useEffect, useEffectEvent, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import type { Recipe } from '../../../../shared/protocol/recipes.ts'
import { listRecipes } from '../../../engine/recipes/recipes-client.ts'
import { toastError } from '../../../foundation/toast/toast.ts'
import { CreateEditRecipeModal } from '../create-edit-recipe-modal.tsx'
import { isSameRecipe } from '../is-same-recipe.ts'

/** Edits the saved recipe that equals a chat's. When there is none, as after a link, saving makes one. */
export default function SessionRecipeEditor({ recipe, onClose }: { recipe: Recipe; onClose: () => void }) {
  const [found, setFound] = useState<{ recipe: Recipe; id?: string }>()

  // Without the list, saving could make a second copy of a recipe that the person meant to change.
  const giveUp = useEffectEvent((error: unknown) => {
    toastError('Failed to list recipes', errorText(error))
    onClose()
  })

  useEffect(() => {
    listRecipes().then(
      (saved) => setFound(saved.find((entry) => isSameRecipe(entry.recipe, recipe)) ?? { recipe }),
      (error) => giveUp(error),
    )
  }, [recipe])

  if (!found) return null
  return <CreateEditRecipeModal recipe={found.recipe} recipeId={found.id} isCreateMode={!found.id} onClose={onClose} />
}
