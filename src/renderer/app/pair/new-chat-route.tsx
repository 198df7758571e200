import MessageSquareDashed from 'lucide-react/icons/message-square-dashed'
import Plus from 'lucide-react/icons/plus'
import { useEffect, useEffectEvent } from 'react'
import { useIntl } from 'react-intl'
import { useLocation, useSearchParams } from 'react-router'
import { fireAppEvent } from '../../engine-client/app-event.ts'
import { currentWorkingDir } from '../../engine-client/current-working-dir.ts'
import { EmptyState } from '../../foundation/kit/empty-state.tsx'
import { folderBaseName } from '../../foundation/projects/folder-labels.ts'
import { NewSessionButton } from '../../foundation/sessions/new-session-button.tsx'
import { ChatPlaceholder } from './chat-placeholder.tsx'
import { claimWindowRecipe } from './create-window-session.ts'
import { pairRouteMessages as messages } from './messages.ts'
import { SessionCreator } from './session-creator.tsx'

/**
 * The route for chats. Creates a session if the address asks for one. Otherwise renders nothing, because the open chats
 * are rendered elsewhere.
 */
export function NewChatRoute() {
  const { formatMessage } = useIntl()
  const { key, state } = useLocation()
  const [query, setQuery] = useSearchParams()
  const sessionId = query.get('resumeSessionId')
  const withRecipe = claimWindowRecipe(key)
  const isToStart = query.get('shouldStartVevev') === 'true'

  // The chat has stored the request by now. Remove it from the address, so that a reload doesn't repeat it.
  const forgetWish = useEffectEvent(() => {
    const rest = new URLSearchParams(query)
    rest.delete('shouldStartVevev')
    setQuery(rest, { replace: true, state: { ...state, initialMessage: undefined } })
  })

  useEffect(() => {
    if (!sessionId) return
    const { initialMessage, noAutoSubmit } = state ?? {}
    // Also sent for a chat that is already open, so that it counts as the one shown last.
    fireAppEvent('add-active-session', { sessionId, initialMessage, noAutoSubmit, isToStart })
    if (isToStart) forgetWish()
  }, [sessionId, state, isToStart])

  if (sessionId) return null

  const workingDir = currentWorkingDir()
  const folder = folderBaseName(workingDir) || workingDir
  if (withRecipe || state?.initialMessage || query.get('newSession') === '1')
    return <SessionCreator key={key} workingDir={workingDir} folder={folder} withRecipe={withRecipe} />

  return (
    <ChatPlaceholder testId="pair-route-empty">
      <EmptyState
        icon={<MessageSquareDashed />}
        title={formatMessage(messages.emptyTitle)}
        body={formatMessage(messages.emptyBody)}
        action={<NewSessionButton icon={<Plus />} onClick={() => setQuery({ newSession: '1' }, { replace: true })} />}
      />
    </ChatPlaceholder>
  )
}
