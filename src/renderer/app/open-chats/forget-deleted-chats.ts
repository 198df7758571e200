import { onAppEvent } from '../../engine/app-event.ts'
import { chatSessionWriter } from '../../engine/chat/chat-session-store.ts'
import { cancelSessionElicitations } from '../../engine/questions/elicitations.ts'
import { cancelSessionPermissions } from '../../engine/questions/permissions.ts'

export const forgetDeletedChats = () =>
  onAppEvent('session-deleted', ({ sessionId }) => {
    cancelSessionPermissions(sessionId)
    cancelSessionElicitations(sessionId)
    chatSessionWriter.deleteSnapshot(sessionId)
  })
