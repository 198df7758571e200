import { useIntl } from 'react-intl'
import { deleteRecipe } from '../../engine/recipes/recipes-client.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { ConfirmationModal } from '../../foundation/kit/confirmation-modal.tsx'
import { toastSuccess } from '../../foundation/toast/toast.ts'
import { recipesViewMessages as messages } from './messages.ts'
import { type RecipeDialogProps, recipeWorks } from './use-recipe-change.ts'

const FAILED = 'Failed to delete recipe'

export function DeleteRecipePrompt({ saved: { id, recipe }, list, onClose }: RecipeDialogProps) {
  const { formatMessage } = useIntl()
  const { begin, isRunning: isDeleting } = useBegun(recipeWorks, id)

  async function confirm() {
    const work = async () => {
      await deleteRecipe(id)
      await list.load()
      toastSuccess(recipe.title, formatMessage(messages.recipeDeletedSuccess))
      return true
    }
    const end = await begin({ work, failed: `${FAILED}: ${recipe.title}` })
    if (end?.ok === false) list.fail(end.error, FAILED)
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
