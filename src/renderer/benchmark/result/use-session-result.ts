import { useEffect, useState } from 'react'
import type { BenchmarkShot } from '../../../shared/benchmark/media.ts'
import type { BenchmarkResult, RoutedResult } from '../../../shared/benchmark/result.ts'
import { type BenchmarkSession, benchmarkRunKey, benchmarkSessionStartMs } from '../../../shared/benchmark/sessions.ts'

export type ShownResult = BenchmarkResult & Partial<Pick<RoutedResult, 'runRoute'>>

interface ReadResult {
  runKey: string
  result: ShownResult | null
  shots: BenchmarkShot[]
}

/** The run that the last result is of. One without an id is that of the newest finished session. */
function keyOfLatest({ runId, scorerVersion }: BenchmarkResult, sessions: readonly BenchmarkSession[]) {
  if (runId) return runId
  const [newest] = sessions
    .filter((session) => session.outcome === 'finished' && session.scorerVersion === scorerVersion)
    .sort((a, b) => benchmarkSessionStartMs(b) - benchmarkSessionStartMs(a))
  return newest && benchmarkRunKey(newest)
}

/** The stored result of a finished session and its pictures. Another list, or another last result, reads them again. */
export function useSessionResult(
  session: BenchmarkSession | undefined,
  sessions: readonly BenchmarkSession[],
  latest: BenchmarkResult | null,
): ReadResult | null {
  const [read, setRead] = useState<ReadResult | null>(null)
  const runKey = session?.outcome === 'finished' ? benchmarkRunKey(session) : null

  useEffect(() => {
    if (runKey === null) return
    let isWanted = true
    const take = async () => {
      const { desktopBridge } = window
      const stored = await desktopBridge.benchmarkRunResult(runKey).catch(() => null)
      const result = stored ?? (latest && keyOfLatest(latest, sessions) === runKey ? latest : null)
      const shots = result?.workdir ? await desktopBridge.benchmarkShots(result.workdir).catch(() => []) : []
      if (isWanted) setRead({ runKey, result, shots })
    }
    void take()
    return () => {
      isWanted = false
    }
  }, [runKey, sessions, latest])

  return read?.runKey === runKey ? read : null
}
