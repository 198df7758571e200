import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { deleteRecipe } from '../../engine/recipes/recipes-client.ts'
import { createBegun } from '../../foundation/begun/begun.ts'
import { useBegun } from '../../foundation/begun/use-begun.ts'
import { useEarlierDone } from '../../foundation/begun/use-earlier-done.ts'
import { ConfirmationModal } from '../../foundation/kit/confirmation-modal.tsx'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import { useIsShown } from '../../foundation/kit/use-is-shown.ts'
import { toastSuccess } from '../../foundation/toast/toast.ts'
import { recipesViewMessages as messages } from './messages.ts'
import type { RecipeDialogProps } from './use-recipe-change.ts'

const FAILED = 'Failed to delete recipe'

/** By recipe. */
const deletions = createBegun()

export function DeleteRecipePrompt({ saved: { id, recipe }, list, onClose }: RecipeDialogProps) {
  const { formatMessage } = useIntl()
  const { begin, isRunning: isDeleting, error } = useBegun(deletions, id)
  useEarlierDone(deletions, id, onClose)
  const isShown = useIsShown()

  async function confirm() {
    const work = async () => {
      await deleteRecipe(id)
      await list.load()
      toastSuccess(recipe.title, formatMessage(messages.recipeDeletedSuccess))
    }
    const end = await begin({ work, failed: `${FAILED}: ${recipe.title}` })
    // Otherwise a notice has told of it.
    if (end?.ok === false && isShown.current) list.fail(end.error, FAILED)
    onClose()
  }

  return (
    <ConfirmationModal
      isOpen
      title={formatMessage(messages.deleteRecipeTitle)}
      message={formatMessage(messages.deleteRecipeConfirm, { title: recipe.title })}
      detail={
        <>
          {formatMessage(messages.deleteRecipeDetail)}
          {error !== undefined && <ErrorLine className="mt-2">{errorText(error)}</ErrorLine>}
        </>
      }
      confirmLabel={formatMessage(messages.deleteRecipeConfirmButton)}
      cancelLabel={formatMessage(messages.cancel)}
      confirmVariant="destructive"
      isSubmitting={isDeleting}
      onConfirm={confirm}
      onCancel={onClose}
    />
  )
}
