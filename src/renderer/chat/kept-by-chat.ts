import { useEffect } from 'react'
import { membersOf } from '../../shared/is-record.ts'
import { hasGoneOnSince } from '../foundation/navigation/gone-on.ts'
import { createStore, type Store } from '../stores/create-store.ts'
import { changeRecord, forgetRecords, inheritRecords } from '../stores/lasting-records.ts'
import { useStore } from '../stores/use-store.ts'

/*
 * What a person has written for a chat and not sent belongs to the chat, not to whatever shows it: cards come and go.
 * Each kind of it is one `createKept`. That is all it takes for it to outlive its card, to keep its chat open when
 * others have to make room, and to go when the chat is deleted.
 *
 * With `lasting` it outlives the window too, on disk and in the clear: so never what may be a password.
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

/** How a kind outlives its window. Its values are plain records. */
interface Lasting<T> {
  /** Kinds of one record come back together, or wait together. */
  record: 'box' | 'queue' | 'edits' | 'answers' | 'compaction' | 'memories' | 'notes'
  name: string
  /** What is left of a value when it comes back. */
  restored: (value: T) => T
}

interface Kind {
  holds: (sessionId: string) => boolean
  forget: (sessionId: string) => void
  get: (sessionId: string) => unknown
  lasting?: Pick<Lasting<never>, 'record' | 'name'> & { bringBack: (sessionId: string, value: never) => void }
}

const kinds: Kind[] = []
const kindsOf = (record: string) => kinds.filter(({ lasting }) => lasting?.record === record)

function recordOf(record: string, sessionId: string) {
  const held = kindsOf(record).filter(({ holds }) => holds(sessionId))
  if (held.length > 0) return Object.fromEntries(held.map(({ lasting, get }) => [lasting!.name, get(sessionId)]))
}

/** `nothing` is what a chat begins with; `isWork` says whether the person would miss a value. */
export function createKept<T>(nothing: T, isWork: (value: T) => boolean, lasting?: Lasting<T>): Kept<T> {
  const all = createStore<ReadonlyMap<string, T>>(new Map())
  const get = (sessionId: string) => all.get().get(sessionId) ?? nothing
  const holds = (sessionId: string) => isWork(get(sessionId))
  const set = (sessionId: string, value: T) => {
    if (value === get(sessionId)) return
    const next = new Map(all.get())
    if (value === nothing) next.delete(sessionId)
    else next.set(sessionId, value)
    all.set(next)
    if (lasting) changeRecord(sessionId, lasting.record, () => recordOf(lasting.record, sessionId))
  }
  const bringBack = (sessionId: string, value: T) => set(sessionId, lasting!.restored(value))
  const forget = (sessionId: string) => set(sessionId, nothing)
  kinds.push({ holds, forget, get, lasting: lasting && { ...lasting, bringBack } })
  return {
    get,
    set,
    subscribe: all.subscribe,
    of: (sessionId) => ({ get: () => get(sessionId), set: (value) => set(sessionId, value), subscribe: all.subscribe }),
    chats: () => [...all.get().keys()].filter(holds),
  }
}

export const useKept = <T>(kept: Kept<T>, sessionId: string): T => useStore(kept.of(sessionId))

/** Such a chat keeps its conversation. */
export const holdsWork = (sessionId: string) => kinds.some(({ holds }) => holds(sessionId))

/** Such a chat is never closed to make room for another. A draft needs nobody to show it: many of them would be a burden. */
export const needsToStayOpen = (sessionId: string) =>
  kinds.some(({ holds, lasting }) => lasting?.record !== 'box' && holds(sessionId))

export function forgetWork(sessionId: string) {
  for (const { forget } of kinds) forget(sessionId)
  forgetRecords(sessionId)
}

const looks = new Map<string, Promise<void>>()
let lookedAt = 0

/**
 * Takes what a window that has gone left for the chat. It never mixes with what is there: then it waits until the person
 * comes to the chat again. A draft does so too when they have begun to type by the time that it is found.
 */
export function bringBackWork(sessionId: string): Promise<void> {
  lookedAt = performance.now()
  const take = (record: string, values: unknown) => {
    const own = kindsOf(record)
    if (own.some(({ holds }) => holds(sessionId)) || (record === 'box' && hasGoneOnSince(lookedAt))) return false
    const kept = membersOf(values)
    for (const { lasting } of own)
      if (lasting && lasting.name in kept) lasting.bringBack(sessionId, kept[lasting.name] as never)
    return true
  }
  const look =
    looks.get(sessionId) ??
    inheritRecords(sessionId, take)
      .catch((error) => console.warn('What was written for this chat is not read:', error))
      .finally(() => looks.delete(sessionId))
  looks.set(sessionId, look)
  return look
}

/** The window that shows the chat next, or to which the person comes back while it does, gets what others left for it. */
export function useWorkBroughtBack(sessionId: string, isShown: boolean) {
  useEffect(() => {
    if (!isShown) return
    const look = () => void bringBackWork(sessionId)
    look()
    window.addEventListener('focus', look)
    return () => window.removeEventListener('focus', look)
  }, [sessionId, isShown])
}
