import { useCallback, useSyncExternalStore } from 'react'
import { type ChatSessionSnapshot, chatSessionStore } from './chat-session-store.ts'

/** About a frame: an answer streams, and a history is replayed, in far more pieces than anyone sees. */
const PAUSE_MS = 16

/** The session as it stands, or nothing when the page has not touched it yet. */
export function useChatSession(sessionId: string): ChatSessionSnapshot | undefined {
  const subscribe = useCallback(
    (changed: () => void) => {
      let timer: ReturnType<typeof setTimeout> | undefined
      let waiting = false
      const tell = () => {
        waiting = false
        changed()
        timer = setTimeout(() => {
          timer = undefined
          if (waiting) tell()
        }, PAUSE_MS)
      }
      const unsubscribe = chatSessionStore.subscribe(sessionId, () => {
        if (timer === undefined) tell()
        else waiting = true
      })
      return () => {
        unsubscribe()
        clearTimeout(timer)
      }
    },
    [sessionId],
  )
  return useSyncExternalStore(subscribe, () => chatSessionStore.getSnapshot(sessionId))
}
