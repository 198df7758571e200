import { useCallback, useSyncExternalStore } from 'react'
import { type ChatSessionSnapshot, chatSessionStore } from './chat-session-store.ts'

/** About a frame: an answer streams, and a history is replayed, in far more pieces than anyone sees. */
const PAUSE_MS = 16

/** Hears of a session's changes, the first at once and those that follow it closely as one. */
export function followChatSession(sessionId: string, changed: () => void, pauseMs = () => PAUSE_MS): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let waiting = false
  const tell = () => {
    waiting = false
    timer = setTimeout(() => {
      timer = undefined
      if (waiting) tell()
    }, pauseMs())
    changed()
  }
  const unsubscribe = chatSessionStore.subscribe(sessionId, () => {
    if (timer === undefined) tell()
    else waiting = true
  })
  return () => {
    unsubscribe()
    clearTimeout(timer)
  }
}

/** The session as it stands, or nothing when the page has not touched it yet. */
export function useChatSession(sessionId: string): ChatSessionSnapshot | undefined {
  const subscribe = useCallback((changed: () => void) => followChatSession(sessionId, changed), [sessionId])
  return useSyncExternalStore(subscribe, () => chatSessionStore.getSnapshot(sessionId))
}
