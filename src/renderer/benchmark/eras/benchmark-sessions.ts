import type { BenchmarkSession } from '../../../shared/benchmark/sessions.ts'
import { createPolledStore } from '../../stores/polled-store.ts'
import { usePolledSnapshot } from '../../stores/use-polled-snapshot.ts'

const EVERY_MS = 15_000

/** One for the window: its page and its sidebar list the same runs. */
const store = createPolledStore(
  async () => {
    try {
      return (await window.desktopBridge.benchmarkSessions()).sessions
    } catch (error) {
      console.error('Failed to list benchmark runs:', error)
      throw error
    }
  },
  { what: 'the list of benchmark runs' },
)

/** What was read last. A failed read takes nothing away. */
let lastRead: readonly BenchmarkSession[] = []

export const refreshBenchmarkSessions = () => store.refresh()

/** The runs of this machine, the newest first. */
export function useBenchmarkSessions(): { sessions: readonly BenchmarkSession[]; isLoaded: boolean } {
  const { value, reads } = usePolledSnapshot(store, { intervalMs: EVERY_MS })!
  if (value) lastRead = value
  return { sessions: lastRead, isLoaded: reads > 0 }
}
