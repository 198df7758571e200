import { useEffect, useState } from 'react'
import { type BenchmarkSession, benchmarkRunKey, type SessionOutcome } from '../../../shared/benchmark/sessions.ts'

/** Returns the keys of the runs that ended while the page was open. */
export function useRecentlyEndedRuns(sessions: readonly BenchmarkSession[]): ReadonlySet<string> {
  const [{ ended }, set] = useState({ outcomes: new Map<string, SessionOutcome>(), ended: new Set<string>() })
  useEffect(
    () =>
      set((known) => {
        const isEnded = ({ startedAt, outcome }: BenchmarkSession) =>
          known.outcomes.get(startedAt) === 'running' && outcome !== 'running'
        const fresh = sessions.filter(isEnded).map(benchmarkRunKey)
        return {
          outcomes: new Map(sessions.map(({ startedAt, outcome }) => [startedAt, outcome])),
          ended: fresh.length > 0 ? new Set([...known.ended, ...fresh]) : known.ended,
        }
      }),
    [sessions],
  )
  return ended
}
