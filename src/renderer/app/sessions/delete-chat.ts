import { fireAppEvent, onAppEvent } from '../../engine/app-event.ts'
import { chatSessionWriter } from '../../engine/chat/chat-session-store.ts'
import { cancelSessionElicitations } from '../../engine/questions/elicitations.ts'
import { cancelSessionPermissions } from '../../engine/questions/permissions.ts'
import { deleteSession } from '../../engine/sessions/session-calls.ts'

/** Deletes a session for good. Every window then forgets what it holds of it. */
export async function deleteChat(sessionId: string): Promise<void> {
  await deleteSession(sessionId)
  fireAppEvent('session-deleted', { sessionId })
}

export const forgetDeletedChats = () =>
  onAppEvent('session-deleted', ({ sessionId }) => {
    cancelSessionPermissions(sessionId)
    cancelSessionElicitations(sessionId)
    chatSessionWriter.deleteSnapshot(sessionId)
  })
