import { useEffect } from 'react'

/** What each open chat holds that would be lost with it, such as its draft. */
const held = new Map<string, Set<string>>()

export const holdsWork = (sessionId: string) => held.has(sessionId)

/** Answers the function that ends it. */
export function holdWork(sessionId: string, what: string): () => void {
  const all = held.get(sessionId) ?? new Set()
  held.set(sessionId, all.add(what))
  return () => {
    all.delete(what)
    if (all.size === 0) held.delete(sessionId)
  }
}

/** `what` names it within the chat: "draft", "attachments", "queue", "answer". */
export function useHoldsWork(sessionId: string, what: string, isHeld: boolean) {
  useEffect(() => (isHeld ? holdWork(sessionId, what) : undefined), [sessionId, what, isHeld])
}
