import { useEffect } from 'react'
import { useNavigate } from 'react-router'
import { resumeSessionPath } from '../engine/activity/needs-you.ts'
import { fireAppEvent, onAppEvent } from '../engine/app-event.ts'

/** Opens the chat that a message was forked into. Once for the window, wherever in it the person is by then. */
export function OpenForkedSessions() {
  const navigate = useNavigate()
  useEffect(
    () =>
      onAppEvent('session-forked', ({ newSessionId: sessionId, shouldStartVevev, editedMessage, images }) => {
        fireAppEvent('session-created')
        const initialMessage = editedMessage ? { msg: editedMessage, images } : undefined
        fireAppEvent('add-active-session', { sessionId, initialMessage, isToStart: shouldStartVevev })
        navigate(resumeSessionPath(sessionId), { state: { disableAnimation: true } })
      }),
    [navigate],
  )
  return null
}
