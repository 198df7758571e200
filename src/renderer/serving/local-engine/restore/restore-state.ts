import type { ServingWay } from '../../../../shared/engine-status/serving-restore.ts'
import type { MemoryFit } from '../../../../shared/protocol/mlx-engine/status.ts'

export interface RestoreWhat {
  kind: ServingWay
  modelId: string
  peerName: string | null
}

export type RestoreReason =
  | { code: 'said'; text: string; detail?: string }
  | { code: 'gate'; fit: MemoryFit }
  | { code: 'portHeld'; port: number; text: string }
  | { code: 'stoppedEarly' }
  | { code: 'linkDown'; detail: string }

/** How it stands with bringing back what served before this launch. */
export type ServingRestoreState =
  | { phase: 'idle' }
  /** `waitingOn`: the Mac on which the previous split is still shutting down. */
  | { phase: 'restoring'; what: RestoreWhat; waitingOn?: string }
  /** Without `what` when it could not be told what served. */
  | { phase: 'failed'; what: RestoreWhat | null; reason: RestoreReason; servingAtFailure?: string[] }

export const RESTORE_IDLE = { phase: 'idle' } as const

/** The notice of the memory gate then tells it all. */
export const refusalExplainsRestore = (state: ServingRestoreState, modelId: string | null | undefined) =>
  state.phase === 'failed' &&
  state.reason.code === 'gate' &&
  state.what?.kind === 'single' &&
  state.what.modelId === modelId

/** The engine's own words, for whoever asks for them. */
export function restoreDetailOf(state: ServingRestoreState): string | null {
  if (state.phase !== 'failed') return null
  const { reason } = state
  if (reason.code === 'gate') return reason.fit.message || null
  if (reason.code === 'portHeld') return reason.text
  return (reason.code === 'said' && reason.detail) || null
}
