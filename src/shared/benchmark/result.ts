import type { ModelFields } from './model-fields.ts'
import type { RunRoute } from './publication.ts'
import type { ForgeSeries } from './series.ts'
import type { BenchmarkVerdict, TierMeans } from './verdict.ts'

export interface PoolDevice {
  id: string
  modelId: string
}

export interface RunMeta {
  /** ISO times */
  startedAt: string
  finishedAt: string
  engineEvents: number
  repairRounds: number
  rescoredAt?: string
}

/** What is compared between the two builds of a series, or why this one cannot be. */
export type SeriesComparison = { identity: Record<string, unknown>; problem?: undefined } | { problem: string }

/** A scored build as it is stored. What comes from its verdict stands here unchecked. */
export interface BenchmarkResult {
  label: string
  score: number
  taskFingerprint?: string
  seriesComparison?: SeriesComparison
  nativeBuildId?: unknown
  tiers: TierMeans
  nodes: number
  /** Of a build by a single model. */
  provider?: string
  modelFields?: ModelFields
  seriesId?: string
  buildIndex?: 1 | 2
  mine: true
  scorerVersion: string
  hard?: number
  excellent?: boolean
  /** How long the model built. */
  wallSecs?: number
  scoringSecs?: number
  modelUsage?: unknown
  billedCost?: unknown
  budget?: unknown
  telemetry?: Record<string, unknown>
  /** Missing in a result of an older version, as are the members below. */
  runMeta?: RunMeta
  /** Where the evidence lies. */
  workdir?: string
  /** Where the built tree lies. */
  candidateWorkdir?: string
  runId?: string | null
  modelId?: string
  poolDevices?: PoolDevice[]
  /** With `findingsHeld`, a list of texts, and `repairRounds`, a list of `RepairRound`. */
  verdict?: BenchmarkVerdict
}

/** The answer for one chosen session. */
export type RoutedResult = BenchmarkResult & { runRoute: RunRoute; localEngine: boolean }

/** A series answers its last scored build, if there is one, and itself. */
export type BenchmarkRunAnswer = Partial<BenchmarkResult> & { series?: ForgeSeries }
