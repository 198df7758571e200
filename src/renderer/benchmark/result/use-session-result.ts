import { useEffect, useState } from 'react'
import type { BenchmarkShot } from '../../../shared/benchmark/media.ts'
import type { RoutedResult } from '../../../shared/benchmark/result.ts'
import { type BenchmarkSession, benchmarkRunKey } from '../../../shared/benchmark/sessions.ts'

interface ReadResult {
  runKey: string
  result: RoutedResult | null
  shots: BenchmarkShot[]
}

/** The stored result of a finished session and its pictures. Another edition of the list reads them again. */
export function useSessionResult(session: BenchmarkSession | undefined, sessionsEdition: unknown): ReadResult | null {
  const [read, setRead] = useState<ReadResult | null>(null)
  const runKey = session?.outcome === 'finished' ? benchmarkRunKey(session) : null

  // biome-ignore lint/correctness/useExhaustiveDependencies: a build that was scored again has another result
  useEffect(() => {
    if (runKey === null) return
    let isWanted = true
    const take = async () => {
      const { desktopBridge } = window
      const result = await desktopBridge.benchmarkRunResult(runKey).catch(() => null)
      const shots = result?.workdir ? await desktopBridge.benchmarkShots(result.workdir).catch(() => []) : []
      if (isWanted) setRead({ runKey, result, shots })
    }
    void take()
    return () => {
      isWanted = false
    }
  }, [runKey, sessionsEdition])

  return read?.runKey === runKey ? read : null
}
