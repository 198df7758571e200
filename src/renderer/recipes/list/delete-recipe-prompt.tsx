import { useState } from 'react'
import { useIntl } from 'react-intl'
import { deleteRecipe } from '../../engine/recipes/recipes-client.ts'
import { ConfirmationModal } from '../../foundation/kit/confirmation-modal.tsx'
import { toastSuccess } from '../../foundation/toast/toast.ts'
import { recipesViewMessages as messages } from './messages.ts'
import type { RecipeDialogProps } from './use-recipe-change.ts'

export function DeleteRecipePrompt({ saved: { id, recipe }, list, onClose }: RecipeDialogProps) {
  const { formatMessage } = useIntl()
  const [isDeleting, setDeleting] = useState(false)

  async function confirm() {
    setDeleting(true)
    try {
      await deleteRecipe(id)
      await list.load()
      toastSuccess(recipe.title, formatMessage(messages.recipeDeletedSuccess))
    } catch (failure) {
      list.fail(failure, 'Failed to delete recipe')
    }
    onClose()
  }

  return (
    <ConfirmationModal
      isOpen
      title={formatMessage(messages.deleteRecipeTitle)}
      message={formatMessage(messages.deleteRecipeConfirm, { title: recipe.title })}
      detail={formatMessage(messages.deleteRecipeDetail)}
      confirmLabel={formatMessage(messages.deleteRecipeConfirmButton)}
      cancelLabel={formatMessage(messages.cancel)}
      confirmVariant="destructive"
      isSubmitting={isDeleting}
      onConfirm={confirm}
      onCancel={onClose}
    />
  )
}
