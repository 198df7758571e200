import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { fireAppEvent, onAppEvent } from '../engine/app-event.ts'

/** Opens the chat that a message was forked into. Once for the window, however many chats it holds. */
export function OpenForkedSessions() {
  const navigate = useNavigate()
  useEffect(
    () =>
      onAppEvent('session-forked', ({ newSessionId, shouldStartVevev, editedMessage, images }) => {
        fireAppEvent('session-created')
        const query = new URLSearchParams({ resumeSessionId: newSessionId })
        if (shouldStartVevev) query.set('shouldStartVevev', 'true')
        const initialMessage = editedMessage ? { msg: editedMessage, images } : undefined
        navigate(`/pair?${query}`, { state: { disableAnimation: true, initialMessage } })
      }),
    [navigate],
  )
  return null
}
