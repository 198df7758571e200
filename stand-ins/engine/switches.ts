/** How this engine misbehaves, for tests of whoever starts it. The README lists the switches. */
export interface Switches {
  /** Waits this long before it listens. */
  startMs: number
  /** Takes this long to stop. */
  stopMs: number
  /** Ignores SIGTERM. */
  deaf: boolean
  /** Goes on when standard input closes. */
  stays: boolean
  /** Exits with code 1 this long after it began. */
  crashMs: number | null
  /** A line for the error output at the start. */
  fatalLine: string | null
  fingerprint: { kind: 'at once' | 'never' | 'wrong' } | { kind: 'late'; ms: number }
  lifetime: BackendLifetime
  /** Knows no route for its lifetime, as engines of old. */
  legacy: boolean
}

export interface BackendLifetime {
  link_host_enabled: boolean
  detached_runs: boolean
  active_run_ids: string[]
}

export function readSwitches(env: Record<string, string | undefined>): Switches {
  const milliseconds = (name: string) => Math.max(0, Number(env[name]) || 0)
  const on = (name: string) => !['', '0', 'false'].includes(env[name]?.trim().toLowerCase() ?? '')
  return {
    startMs: milliseconds('VESK_ENGINE_START_MS'),
    stopMs: milliseconds('VESK_ENGINE_STOP_MS'),
    deaf: on('VESK_ENGINE_DEAF'),
    stays: on('VESK_ENGINE_STAYS'),
    crashMs: on('VESK_ENGINE_CRASH_MS') ? milliseconds('VESK_ENGINE_CRASH_MS') : null,
    fatalLine: env.VESK_ENGINE_FATAL || null,
    fingerprint: readFingerprint(env.VESK_ENGINE_FINGERPRINT?.trim() ?? ''),
    lifetime: {
      ...{ link_host_enabled: false, detached_runs: false, active_run_ids: [] },
      ...JSON.parse(env.VESK_ENGINE_LIFETIME || '{}'),
    },
    legacy: on('VESK_ENGINE_LEGACY'),
  }
}

function readFingerprint(word: string): Switches['fingerprint'] {
  if (word === 'never' || word === 'wrong') return { kind: word }
  return Number(word) > 0 ? { kind: 'late', ms: Number(word) } : { kind: 'at once' }
}
