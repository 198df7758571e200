import type { PrefillRowSummary } from '../../serving/stage/prompt-reading.ts'
import { createPublished, usePublish, usePublished } from './published.ts'

const readings = createPublished<PrefillRowSummary>()
const waits = createPublished<true>()

/** The composer publishes both. */
export const usePublishTurnReading = (sessionId: string | undefined, reading: PrefillRowSummary | null | undefined) =>
  usePublish(readings, sessionId, reading ?? undefined)
export const useTurnReading = (sessionId: string | undefined) => usePublished(readings, sessionId)

/** Its banner says already that the turn waits. */
export const usePublishComposerWait = (sessionId: string | undefined, isShown: boolean) =>
  usePublish(waits, sessionId, isShown || undefined)
export const useComposerWaitShown = (sessionId: string | undefined) => usePublished(waits, sessionId) === true
