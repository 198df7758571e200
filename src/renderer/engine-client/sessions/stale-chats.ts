import { createStore } from '../../stores/create-store.ts'

/**
 * Chats that may have changed while the engine couldn't be reached, or on another computer. They are still shown as
 * they were, but can't be edited or forked until they are up to date.
 */
export const staleChats = createStore<ReadonlySet<string>>(new Set())

export const isChatStale = (sessionId: string) => staleChats.get().has(sessionId)

export const markChatsStale = (sessionIds: readonly string[]) =>
  staleChats.set(new Set([...staleChats.get(), ...sessionIds]))

export function markChatUpToDate(sessionId: string) {
  if (isChatStale(sessionId)) staleChats.set(new Set([...staleChats.get()].filter((id) => id !== sessionId)))
}
