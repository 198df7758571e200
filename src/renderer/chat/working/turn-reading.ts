import { useEffect, useSyncExternalStore } from 'react'
import { createStore } from '../../foundation/small/create-store.ts'

/** How much of a prompt the engine remembers from before, and how much it reads anew; all in tokens. */
export interface ReadCache {
  total: number
  cached: number
  fresh: number
  freshDone?: number
  /** More of the prompt was remembered once, and made room for something else. */
  evicted?: { tokens: number; whileKeeping?: 'anotherConversation' | 'thisConversation' }
}

/** How far the engine has read the prompt of a running turn. */
export interface TurnReading {
  tokens?: number
  elapsedS: number
  progress?: { done: number; total: number }
  cache?: ReadCache
  /** Tokens read a second. */
  tps?: number
  leftS?: number
}

/**
 * Something that the composer of a chat knows and other parts of the chat show. It is there for as long as the composer
 * says so.
 */
function createPublished<T>() {
  const store = createStore<ReadonlyMap<string, T>>(new Map())
  const put = (sessionId: string, value: T | undefined) => {
    const entries = new Map(store.get())
    if (value === undefined) entries.delete(sessionId)
    else entries.set(sessionId, value)
    store.set(entries)
  }
  return {
    usePublish(sessionId: string | undefined, value: T | undefined) {
      useEffect(() => {
        if (sessionId === undefined || value === undefined) return
        put(sessionId, value)
        return () => put(sessionId, undefined)
      }, [sessionId, value])
    },
    usePublished: (sessionId: string | undefined): T | undefined =>
      useSyncExternalStore(store.subscribe, () => (sessionId === undefined ? undefined : store.get().get(sessionId))),
  }
}

const readings = createPublished<TurnReading>()
const waits = createPublished<true>()

/** The composer publishes both. */
export const usePublishTurnReading = readings.usePublish
export const useTurnReading = readings.usePublished

/** The composer's banner says already that the turn waits. */
export const usePublishComposerWait = (sessionId: string | undefined, isShown: boolean) =>
  waits.usePublish(sessionId, isShown || undefined)
export const useComposerWaitShown = (sessionId: string | undefined): boolean => waits.usePublished(sessionId) === true
