import { chatSessionReader, chatSessionWriter } from '../../engine/chat/chat-session-store.ts'
import { sessionActions } from '../../engine/sessions/session-actions.ts'
import { holdsWork } from '../kept-by-chat.ts'

/** Sessions that a pane shows now. */
const shown = new Set<string>()

/**
 * Loads a session and keeps its conversation, until the answered function is called. A chat that is busy, or in which
 * something waits, keeps it longer.
 */
export function openSession(sessionId: string): () => void {
  shown.add(sessionId)
  void sessionActions.loadSession(sessionId)
  return () => {
    shown.delete(sessionId)
    // A pane may only have been replaced by another.
    setTimeout(() => {
      const chat = chatSessionReader.getSnapshot(sessionId)
      const isAtRest = chat?.chatState === 'idle' && !chat.activePromptAttemptId && !chat.pendingCancelPromptAttemptId
      // A prompt that did not get through may be nowhere but here.
      const isNeeded = shown.has(sessionId) || holdsWork(sessionId) || chat?.submitError !== undefined
      if (isAtRest && !isNeeded) chatSessionWriter.deleteSnapshot(sessionId)
    })
  }
}
