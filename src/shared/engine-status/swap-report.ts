import { isAmong, isNumber, isShaped, isText, orAbsent, orNull } from '../checks.ts'
import { SERVING_WAYS, type ServingWay } from './serving-restore.ts'

/** The engine is being switched to the model of another node. */
export interface GlanceSwap {
  phase: string | null
  /** How long that model took to load before. */
  load?: { medianMs: number; count: number } | null
  target: { id: string; name: string; modelId: string | null; way: ServingWay | null }
}

export const isSwapReport = isShaped<GlanceSwap>({
  phase: orNull(isText),
  load: orAbsent(orNull(isShaped({ medianMs: isNumber, count: isNumber }))),
  target: isShaped({ id: isText, name: isText, modelId: orNull(isText), way: orNull(isAmong(SERVING_WAYS)) }),
})

/** Whether an engine is down only because of the swap. The failure of the swap's own target is a real one. */
export function swapExplains(
  swap: { target: { way?: string | null; modelId?: string | null } } | null | undefined,
  way: ServingWay,
  modelId: string | null | undefined,
  failed: boolean,
): boolean {
  if (!swap || !failed) return Boolean(swap)
  const { target } = swap
  const isSameWay = target.way ? target.way === way : way !== 'remoteSingle'
  const isSameModel = !target.modelId || !modelId || target.modelId.toLowerCase() === modelId.toLowerCase()
  return !(isSameWay && isSameModel)
}
