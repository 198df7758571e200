import type { ServingRestoreReport } from '../../../../shared/engine-status/serving-restore.ts'
import { formatGiB } from '../../../../shared/figures/memory.ts'
import type { RestoreReason, ServingRestoreState } from './restore-state.ts'

function englishReason(reason: RestoreReason): string {
  switch (reason.code) {
    case 'said':
      return reason.text
    case 'linkDown':
      return `Quorvane Link is not connected (${reason.detail})`
    case 'stoppedEarly':
      return 'it stopped before it served'
    case 'portHeld':
      return `port ${reason.port} is taken by an engine this Vesk may not stop`
    case 'gate':
      return reason.fit.shortBytes
        ? `not enough memory (${formatGiB(reason.fit.shortBytes)} GB short)`
        : 'not enough memory'
  }
}

/** Returns the report for the tray, which is always in English. */
export function toRestoreReport(state: ServingRestoreState): ServingRestoreReport | null {
  if (state.phase === 'idle') return null
  const { kind = null, modelId = null, peerName = null } = state.what ?? {}
  const report = { phase: state.phase, kind, modelId, peerName, reason: null }
  if (state.phase === 'failed') {
    const { reason, servingAtFailure } = state
    return { ...report, reason: englishReason(reason), ...(servingAtFailure && { servingAtFailure }) }
  }
  if (!state.waitingOn) return report
  return {
    ...report,
    reason: `The previous split is still shutting down on ${state.waitingOn} — Vesk restores it when that finishes`,
  }
}
