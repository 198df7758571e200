import { createPublished, usePublish, usePublished } from './published.ts'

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

const readings = createPublished<TurnReading>()
const waits = createPublished<true>()

/** The composer publishes both. */
export const usePublishTurnReading = (sessionId: string | undefined, reading: TurnReading | undefined) =>
  usePublish(readings, sessionId, reading)
export const useTurnReading = (sessionId: string | undefined) => usePublished(readings, sessionId)

/** Its banner says already that the turn waits. */
export const usePublishComposerWait = (sessionId: string | undefined, isShown: boolean) =>
  usePublish(waits, sessionId, isShown || undefined)
export const useComposerWaitShown = (sessionId: string | undefined) => usePublished(waits, sessionId) === true
