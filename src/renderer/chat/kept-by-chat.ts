import { createStore, type Store } from '../stores/create-store.ts'
import { useStore } from '../stores/use-store.ts'

/*
 * What a person has written for a chat and not sent belongs to the chat, not to whatever shows it: cards come and go.
 * Each kind of it is one `createKept`. That is all it takes for it to outlive its card, to keep its chat open when
 * others have to make room, and to go when the chat is deleted.
 */

/** One kind of thing that each chat has, for as long as the window lives. */
export interface Kept<T> {
  readonly get: (sessionId: string) => T
  readonly set: (sessionId: string, value: T) => void
  /** Hears of the changes of every chat. */
  readonly subscribe: (listener: () => void) => () => void
  /** One chat's share, as a store of its own. */
  readonly of: (sessionId: string) => Store<T>
  /** The chats that have something of it that could be lost. */
  readonly chats: () => string[]
}

const kinds: { holds: (sessionId: string) => boolean; forget: (sessionId: string) => void }[] = []

/** `nothing` is what a chat begins with; `isWork` says whether the person would miss a value. */
export function createKept<T>(nothing: T, isWork: (value: T) => boolean): Kept<T> {
  const all = createStore<ReadonlyMap<string, T>>(new Map())
  const get = (sessionId: string) => all.get().get(sessionId) ?? nothing
  const holds = (sessionId: string) => isWork(get(sessionId))
  const set = (sessionId: string, value: T) => {
    if (value === get(sessionId)) return
    const next = new Map(all.get())
    if (value === nothing) next.delete(sessionId)
    else next.set(sessionId, value)
    all.set(next)
  }
  kinds.push({ holds, forget: (sessionId) => set(sessionId, nothing) })
  return {
    get,
    set,
    subscribe: all.subscribe,
    of: (sessionId) => ({ get: () => get(sessionId), set: (value) => set(sessionId, value), subscribe: all.subscribe }),
    chats: () => [...all.get().keys()].filter(holds),
  }
}

export const useKept = <T>(kept: Kept<T>, sessionId: string): T => useStore(kept.of(sessionId))

/** Such a chat is never closed to make room for another, and keeps its conversation. */
export const holdsWork = (sessionId: string) => kinds.some(({ holds }) => holds(sessionId))

export function forgetWork(sessionId: string) {
  for (const { forget } of kinds) forget(sessionId)
}
