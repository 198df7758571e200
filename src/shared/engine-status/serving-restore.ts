import { isAmong, isListOf, isShaped, isText, orAbsent, orNull } from '../checks.ts'

/** How a model is served: by this Mac, by another, or across several. */
export const SERVING_WAYS = ['single', 'remoteSingle', 'split'] as const
export type ServingWay = (typeof SERVING_WAYS)[number]

/** What a page tells the main process while it restores what this Mac served before a relaunch. */
export interface ServingRestoreReport {
  phase: 'restoring' | 'failed'
  /** Null when what served before could not be read. */
  kind: ServingWay | null
  modelId: string | null
  peerName: string | null
  reason: string | null
  /** Serving keys. */
  servingAtFailure?: string[]
}

const isRestore = isShaped<ServingRestoreReport>({
  phase: isAmong(['restoring', 'failed']),
  kind: orNull(isText),
  modelId: orNull(isText),
  peerName: orNull(isText),
  reason: orNull(isText),
  servingAtFailure: orAbsent(isListOf(isText)),
})

/** Null says that nothing is being restored. */
export const isServingRestoreReport = (value: unknown): value is ServingRestoreReport | null =>
  value === null || isRestore(value)

export const servingKey = (way: ServingWay, modelId: string | null | undefined) => `${way}:${modelId ?? ''}`

/** A failed restore is of no interest once something serves that did not when it failed. */
export const restoreFailureSuperseded = (
  restore: { phase: string; servingAtFailure?: readonly string[] | null },
  servingKeys: readonly string[],
) => restore.phase === 'failed' && servingKeys.some((key) => !restore.servingAtFailure?.includes(key))
