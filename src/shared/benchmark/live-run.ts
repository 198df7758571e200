import type { RunSampling } from '../swarm/run-sampling.ts'
import type { BenchmarkActivityRecord, BenchmarkPhase, OutputStream } from './activity.ts'
import type { BenchmarkFamily } from './families.ts'
import type { ModelFields } from './model-fields.ts'
import type { ProviderErrorSummary } from './provider-errors.ts'
import type { BenchmarkResult } from './result.ts'
import type { ForgeSeries } from './series.ts'
import type { TierKey } from './tiers.ts'

/** One provider's model, in place of the fleet. */
export interface CloudChoice {
  provider: string
  model: string
  tier?: TierKey
  modelFields?: ModelFields['sent']
  /** At how many dollars a build stops, null for no limit. Where it is not said, the saved limit holds. */
  maxUsd?: number | null
}

/** With what a build runs. */
export interface RunOrder {
  nodes: number
  /** Of the fleet. */
  sampling: RunSampling
  choice?: CloudChoice
}

export type BenchmarkStatus =
  | { running: false }
  | {
      running: true
      phase: BenchmarkPhase
      nodes: number
      /** ISO time */
      startedAt: string
      scored: boolean
      lastLine: string | null
      series?: ForgeSeries
      /** The members below are missing between the two builds of a series. */
      workdir?: string
      /** Only of a build that runs, not of one that is scored again. */
      sampling?: RunSampling
      choice?: CloudChoice
      runId?: string | null
      provider?: string
      activity?: BenchmarkActivityRecord
      providerErrors?: ProviderErrorSummary | null
    }

/** Which build of which series a push speaks of. */
interface SeriesBuildRef {
  series?: ForgeSeries
  runId?: string
  buildIndex?: 1 | 2
}

export interface BenchmarkStarted extends SeriesBuildRef {
  phase: BenchmarkPhase
  workdir: string
  startedAt: string
  scorerVersion: string
  provider?: string
  choice?: CloudChoice
  nodes?: number
  sampling?: RunSampling
  scored?: false
  lastLine?: null
  tier?: TierKey
  family?: BenchmarkFamily
}

export interface BenchmarkLog extends SeriesBuildRef {
  phase: BenchmarkPhase
  stream: OutputStream
  activity?: BenchmarkActivityRecord
  line?: string | null
  scored?: boolean
}

export interface BenchmarkFinished extends SeriesBuildRef {
  row?: BenchmarkResult
  error?: string
  cancelled?: true
  details?: string
}
