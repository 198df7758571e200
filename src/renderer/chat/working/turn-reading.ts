import { useEffect } from 'react'
import { createStore, type Store } from '../../foundation/small/create-store.ts'
import { useStore } from '../../foundation/small/use-store.ts'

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
 * What the composer of a chat knows and other parts of the chat show, by the chat's id. It is there for as long as the
 * composer says so.
 */
type Published<T> = Store<ReadonlyMap<string, T>>

function put<T>(published: Published<T>, sessionId: string, value: T | undefined) {
  const entries = new Map(published.get())
  if (value === undefined) entries.delete(sessionId)
  else entries.set(sessionId, value)
  published.set(entries)
}

function usePublish<T>(published: Published<T>, sessionId: string | undefined, value: T | undefined) {
  useEffect(() => {
    if (sessionId === undefined || value === undefined) return
    put(published, sessionId, value)
    return () => put(published, sessionId, undefined)
  }, [published, sessionId, value])
}

const readings = createStore<ReadonlyMap<string, TurnReading>>(new Map())
const waits = createStore<ReadonlyMap<string, true>>(new Map())

export const usePublishTurnReading = (sessionId: string | undefined, reading: TurnReading | undefined) =>
  usePublish(readings, sessionId, reading)
export const useTurnReading = (sessionId: string | undefined): TurnReading | undefined =>
  useStore(readings, (all) => (sessionId === undefined ? undefined : all.get(sessionId)))

/** The composer's banner says already that the turn waits. */
export const usePublishComposerWait = (sessionId: string | undefined, isShown: boolean) =>
  usePublish(waits, sessionId, isShown || undefined)
export const useComposerWaitShown = (sessionId: string | undefined): boolean =>
  useStore(waits, (all) => sessionId !== undefined && all.has(sessionId))
