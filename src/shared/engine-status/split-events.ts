import type { SplitEvent } from '../protocol/mlx-engine/split'

const ERRORS = [
  'startFailed',
  'localNetworkBlocked',
  'rankDied',
  'rankFrozen',
  'hang',
  'streamWithoutDone',
  'breakerOpen',
  'watchdogCritical',
  'runnerUpdateFailed',
]
const WARNINGS = [
  'restart',
  'linkRepaired',
  'watchdogWarn',
  'watchdogBlind',
  'admissionClosed',
  'orphanReclaimed',
  'compactionSkipped',
  'runnerUpdating',
]
const GOOD_NEWS = ['ready', 'admissionOpened', 'launched', 'memoryCompacted', 'runnerUpdated']

export function splitEventTone(kind: string): 'err' | 'warn' | 'ok' | 'stopped' {
  if (ERRORS.includes(kind)) return 'err'
  if (WARNINGS.includes(kind)) return 'warn'
  return GOOD_NEWS.includes(kind) ? 'ok' : 'stopped'
}

/** The newest of these is shown as the split's last problem. */
export const isNotableSplitEvent = (kind: string) => ERRORS.includes(kind) || WARNINGS.includes(kind)

/** A key for each event that stays the same while the list grows. */
export function splitEventKeys(events: readonly SplitEvent[]): string[] {
  const seen = new Map<string, number>()
  return events.map(({ atMs, kind, node, message }) => {
    const key = `${atMs}|${kind}|${node ?? ''}|${message}`
    const earlier = seen.get(key) ?? 0
    seen.set(key, earlier + 1)
    return earlier ? `${key}#${earlier}` : key
  })
}
