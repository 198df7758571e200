import { useEffect, useEffectEvent, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import { withoutHiddenCharacters } from '../../../../shared/hidden-characters.ts'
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
    // A chat's recipe has lost its hidden characters, also the harmless one that joins two emoji.
    const isIt = (entry: { recipe: Recipe }) =>
      isSameRecipe(withoutHiddenCharacters(entry.recipe), withoutHiddenCharacters(recipe))
    listRecipes().then(
      (saved) => setFound(saved.find(isIt) ?? { recipe }),
      (error) => giveUp(error),
    )
  }, [recipe])

  if (!found) return null
  return <CreateEditRecipeModal recipe={found.recipe} recipeId={found.id} isCreateMode={!found.id} onClose={onClose} />
}
