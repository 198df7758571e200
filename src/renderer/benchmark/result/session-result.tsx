import type { ReactNode } from 'react'
import type { BenchmarkBaseline } from '../../../shared/benchmark/catalog.ts'
import type { BenchmarkShot } from '../../../shared/benchmark/media.ts'
import type { BenchmarkResult } from '../../../shared/benchmark/result.ts'
import type { BenchmarkSession } from '../../../shared/benchmark/sessions.ts'
import { formatBenchmarkScore } from '../../../shared/benchmark/titles.ts'
import { isNumber } from '../../../shared/checks.ts'
import { formatElapsedHm } from '../status/benchmark-times.ts'
import { MetricTile } from './metric-tile.tsx'

export interface SessionResultProps {
  session: BenchmarkSession
  baselines: readonly BenchmarkBaseline[]
  /** The board's catalog could not be read. */
  isCatalogAbsent: boolean
  /** The catalog lists this benchmark. */
  isFromCatalog: boolean
  /** The stored result of this session, when there is one. */
  result: BenchmarkResult | null
  shots: readonly BenchmarkShot[]
  /** Where the build is published from. */
  publication?: ReactNode
  onRetryScoring: () => void
  isRetryBusy: boolean
  onRescore: () => void
  rescoreBlocked?: string
  /** It ended while the page was open. */
  hasJustEnded: boolean
}

/** What came of one session, and how its score came about. */
export function SessionResult({ session, result }: SessionResultProps) {
  if (session.outcome !== 'finished') return null
  const { score, scorerVersion } = session
  return (
    <div className="grid grid-cols-2 gap-2 p-4 md:grid-cols-4">
      <MetricTile
        label="Score"
        tone={isNumber(score) ? 'accent' : 'err'}
        value={isNumber(score) ? formatBenchmarkScore(score, scorerVersion) : 'missing'}
      />
      {isNumber(result?.wallSecs) && <MetricTile label="Model build" value={formatElapsedHm(result.wallSecs * 1000)} />}
    </div>
  )
}
