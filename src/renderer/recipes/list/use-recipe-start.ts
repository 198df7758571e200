import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { fireAppEvent } from '../../engine/app-event.ts'
import { currentWorkingDir } from '../../engine/current-working-dir.ts'
import { readSavedRecipe } from '../../engine/recipes/recipes-client.ts'
import { recipeFirstMessage, startRecipeSession } from '../../engine/recipes/start-recipe-session.ts'
import { useIsShown } from '../../foundation/kit/use-is-shown.ts'
import { useViewNavigation } from '../../foundation/navigation/view-navigation.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { recipesViewMessages as messages } from './messages.ts'

const onUseInNewWindow = (recipeId: string) =>
  window.desktopBridge.createChatWindow({ dir: currentWorkingDir(), viewType: 'pair', recipeId })

/** The two ways from a saved recipe to its chat. */
export function useRecipeStart() {
  const { formatMessage } = useIntl()
  const setView = useViewNavigation()

  /** Whoever has gone on meanwhile is not taken back. */
  const isHere = useIsShown()

  async function onUse(recipeId: string) {
    try {
      const session = await startRecipeSession(currentWorkingDir(), () => readSavedRecipe(recipeId), { recipeId })
      if (session === 'cancelled' && isHere.current) setView('chat')
      if (typeof session === 'string') return
      const initialMessage = recipeFirstMessage(session)
      fireAppEvent('session-created', { session })
      if (isHere.current)
        setView('pair', {
          disableAnimation: true,
          resumeSessionId: session.id,
          ...(initialMessage && { initialMessage }),
        })
      else fireAppEvent('add-active-session', { sessionId: session.id, initialMessage })
    } catch (failure) {
      console.error('Failed to load recipe:', failure)
      toastError(formatMessage(messages.errorLoadingRecipes), errorText(failure, 'Failed to load recipe'))
    }
  }

  return { onUse, onUseInNewWindow }
}
