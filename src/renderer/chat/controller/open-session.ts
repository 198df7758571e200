import { chatSessionReader, chatSessionWriter } from '../../engine/chat/chat-session-store.ts'
import { sessionActions } from '../../engine/sessions/session-actions.ts'

/** Sessions that a pane shows now. */
const shown = new Set<string>()

/** Loads a session and keeps its conversation, until the answered function is called. A busy chat keeps it longer. */
export function openSession(sessionId: string): () => void {
  shown.add(sessionId)
  void sessionActions.loadSession(sessionId)
  return () => {
    shown.delete(sessionId)
    // A pane may only have been replaced by another.
    setTimeout(() => {
      const chat = chatSessionReader.getSnapshot(sessionId)
      const isAtRest = chat?.chatState === 'idle' && !chat.activePromptAttemptId && !chat.pendingCancelPromptAttemptId
      if (isAtRest && !shown.has(sessionId)) chatSessionWriter.deleteSnapshot(sessionId)
    })
  }
}
