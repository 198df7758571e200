/** Where a desk keeps its state, from its folder on. */
export const DESK_STATE_FOLDER = ['.swarm', 'vevev'] as const
/** Where the lanes of its ticks leave what they do. */
export const DESK_LANES_FOLDER = ['.swarm', 'activity'] as const

/** A runner writes its heartbeat every five seconds. After this long it has stopped, or hangs. */
export const DESK_HEARTBEAT_FRESH_MS = 20_000

export const DEFAULT_DOCUMENTS = {
  scratchpad: 'SCRATCHPAD.md',
  pending: 'PENDING.md',
  ledger: 'DAILY-LOG.md',
} as const

export const PENDING_HEADING = '# Pending — things only the human can clear'

const CADENCE = /^([1-9]\d*)([smh])$/
const UNIT_MS = { s: 1000, m: 60_000, h: 3_600_000 }

/** How often a desk wakes, such as 30m, in ms. */
export function cadenceMs(cadence: string): number | undefined {
  const [, count, unit] = CADENCE.exec(cadence.trim()) ?? []
  return count && unit ? Number(count) * UNIT_MS[unit as keyof typeof UNIT_MS] : undefined
}
