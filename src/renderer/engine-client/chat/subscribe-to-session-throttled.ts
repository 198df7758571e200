import { chatSessionStore } from './chat-session-store.ts'

/** About one frame. Streaming and replaying a conversation causes far more changes than anyone could see. */
const PAUSE_MS = 16

/**
 * Calls `onChange` immediately for the first change to a session, and once for all changes that follow shortly after.
 */
export function subscribeToSessionThrottled(
  sessionId: string,
  onChange: () => void,
  pauseMs = () => PAUSE_MS,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let waiting = false
  const notify = () => {
    waiting = false
    timer = setTimeout(() => {
      timer = undefined
      if (waiting) notify()
    }, pauseMs())
    onChange()
  }
  const unsubscribe = chatSessionStore.subscribe(sessionId, () => {
    if (timer === undefined) notify()
    else waiting = true
  })
  return () => {
    unsubscribe()
    clearTimeout(timer)
  }
}
