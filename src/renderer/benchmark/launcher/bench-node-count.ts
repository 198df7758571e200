import { listOrEmpty } from '../../../shared/checks.ts'
import { isRecord, membersOf } from '../../../shared/is-record.ts'

export const BENCH_NODE_CHOICES = [1, 2, 3]
const MOST = BENCH_NODE_CHOICES.length

/** The largest fleet that a pool offers for a benchmark. A pool without devices says nothing about it. */
export function defaultBenchNodeCount(pool: unknown): number {
  const devices = listOrEmpty(membersOf(pool).devices)
  if (devices.length === 0) return MOST
  const enabled = devices.filter((device) => isRecord(device) && device.enabled === true).length
  return Math.min(MOST, Math.max(1, enabled))
}
