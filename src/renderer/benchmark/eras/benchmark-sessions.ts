import type { BenchmarkSession } from '../../../shared/benchmark/sessions.ts'
import { logged } from '../../stores/logged.ts'
import { createPolledStore } from '../../stores/polled-store.ts'
import { usePolledSnapshot } from '../../stores/use-polled-snapshot.ts'

const EVERY_MS = 15_000

/** Whoever comes back to the list finds it as it was, until it is read again. */
let known: readonly BenchmarkSession[] = []

/** One for the window: its page and its sidebar list the same runs. */
const store = createPolledStore(
  async () => {
    known = (await logged(window.desktopBridge.benchmarkSessions(), 'Failed to list benchmark runs:')).sessions
    return known
  },
  { what: 'the list of benchmark runs' },
)

export const refreshBenchmarkSessions = () => store.refresh()

/** The runs of this machine, the newest first. */
export function useBenchmarkSessions(): { sessions: readonly BenchmarkSession[]; isLoaded: boolean } {
  const { last = known, reads } = usePolledSnapshot(store, { intervalMs: EVERY_MS })!
  return { sessions: last, isLoaded: reads > 0 }
}
