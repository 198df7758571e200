import { listOrEmpty } from '../../../shared/checks.ts'
import { isRecord, recordOrEmpty } from '../../../shared/is-record.ts'
import { readPool } from '../../serving/pool/pool-client.ts'

export const BENCH_NODE_CHOICES = [1, 2, 3]
export const MAX_BENCH_NODES = BENCH_NODE_CHOICES.length

/**
 * Returns how many nodes a benchmark uses by default: all enabled devices of the pool, up to the maximum. If the pool
 * has no devices, returns the maximum.
 */
function defaultBenchNodeCount(pool: unknown): number {
  const devices = listOrEmpty(recordOrEmpty(pool).devices)
  if (devices.length === 0) return MAX_BENCH_NODES
  const enabled = devices.filter((device) => isRecord(device) && device.enabled === true).length
  return Math.min(MAX_BENCH_NODES, Math.max(1, enabled))
}

export const MAX_NODES_READ_KEY = ['pool', 'benchmark-nodes'] as const

export const readMaxNodes = async (): Promise<number> => defaultBenchNodeCount(await readPool())
