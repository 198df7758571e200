import type { VevevRosterRow, VevevTickRecord } from '../../../../shared/agent-desk/desk-records.ts'
import { useRead } from '../../../engine/reads/use-read.ts'
import { logged } from '../../../stores/logged.ts'

const NO_TICKS: readonly VevevTickRecord[] = []

async function readTicks(dir: string) {
  const { ticks } = await logged(window.desktopBridge.vevevWorkNews(dir), 'Failed to read the desk:')
  return ticks.toSorted((a, b) => b.tick - a.tick)
}

/**
 * The ticks of a desk whose row is open, the newest first. Those of a desk that is shown are read at a pace, and those
 * of others when a tick of theirs begins or ends.
 */
export function useDeskTicks({ dir, state }: VevevRosterRow, isOpen: boolean, everyMs?: number) {
  const { data, error, again } = useRead(
    isOpen ? ['desk', dir, 'ticks', state?.tick ?? null, state?.status ?? null] : null,
    () => readTicks(dir),
    { every: everyMs, what: 'the desk', keepsEarlier: true },
  )
  return { ticks: data ?? NO_TICKS, isLoaded: data !== undefined, hasFailed: error !== undefined, again }
}
