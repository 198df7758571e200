import { execFileSync } from 'node:child_process'
import { freemem } from 'node:os'

const PAGES = ['free', 'speculative', 'inactive', 'purgeable']
const FRESH_MS = 2000
let last = { at: Number.NEGATIVE_INFINITY, bytes: 0 }

/** What macOS could give a program, as its `vm_stat` tells: the pages that nobody uses are only the smallest part. */
export function availableIn(vmStat: string): number | undefined {
  const pageBytes = Number(/page size of (\d+) bytes/.exec(vmStat)?.[1])
  const pages = PAGES.map((name) => Number(new RegExp(`^Pages ${name}:\\s+(\\d+)`, 'm').exec(vmStat)?.[1] ?? 0))
  return pageBytes * pages.reduce((sum, count) => sum + count, 0) || undefined
}

/** The memory of this computer that a program could get now. */
export function freeMemory(): number {
  // Elsewhere the system itself counts what it could give back.
  if (process.platform !== 'darwin') return freemem()
  if (Date.now() - last.at > FRESH_MS) last = { at: Date.now(), bytes: readAvailable() ?? freemem() }
  return last.bytes
}

function readAvailable(): number | undefined {
  try {
    return availableIn(execFileSync('vm_stat', { encoding: 'utf8', timeout: 1000 }))
  } catch {
    return undefined
  }
}
