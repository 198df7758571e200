import { DESK_HEARTBEAT_FRESH_MS } from '../../../../shared/agent-desk/desk-files.ts'
import type { Tone } from '../../../foundation/look/class-maps.ts'

export type DeskLiveness = 'running' | 'stale' | 'stopped'

/** Whether a desk has a process, and whether that has said so lately. */
export function deskLiveness(pid: number | null, heartbeatMs: number | null, now: number): DeskLiveness {
  if (pid === null) return 'stopped'
  return heartbeatMs !== null && now - heartbeatMs <= DESK_HEARTBEAT_FRESH_MS ? 'running' : 'stale'
}

export const DESK_LIVENESS_TONE: Record<DeskLiveness, Tone> = { running: 'ok', stale: 'err', stopped: 'stopped' }
