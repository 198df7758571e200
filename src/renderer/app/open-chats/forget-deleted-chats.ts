import { forgetWork } from '../../chat/kept-by-chat.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import { chatSessionWriter } from '../../engine/chat/chat-session-store.ts'
import { cancelSessionElicitations } from '../../engine/questions/elicitations.ts'
import { cancelSessionPermissions } from '../../engine/questions/permissions.ts'

/** Nothing of a chat stays behind. What the page has stored for one is kept under keys that end with its id. */
export const forgetDeletedChats = () =>
  onAppEvent('session-deleted', ({ sessionId }) => {
    forgetWork(sessionId)
    cancelSessionPermissions(sessionId)
    cancelSessionElicitations(sessionId)
    chatSessionWriter.deleteSnapshot(sessionId)
    for (const key of Object.keys(localStorage)) if (key.endsWith(`.${sessionId}`)) localStorage.removeItem(key)
  })
