import type { PublishedEntry } from './publication.ts'
import type { ForgeSeries } from './series.ts'
import type { TierMeans } from './verdict.ts'

export const sessionOutcomes = ['running', 'finished', 'did_not_finish', 'did_not_start'] as const
export type SessionOutcome = (typeof sessionOutcomes)[number]

/** Whether a saved build may be scored again, or why not. */
export interface Eligibility {
  ready: boolean
  reason?: string
}

/** One build as pages list it. */
export interface BenchmarkSession {
  /** A build of the fleet has none until its engine has told it. */
  runId: string | null
  /** Its folder, when it is there. */
  dataDir?: string
  /** The folder stays when the session is deleted. */
  isFolderKept?: boolean
  scorerVersion: string
  /** ISO times */
  startedAt: string
  endedAt?: string
  outcome: SessionOutcome
  score?: number
  tiers?: TierMeans
  nodes?: number
  scoringError?: string
  retryScoring: Eligibility
  rescore: Eligibility
  rescoredAt?: string
  seriesId?: string
  buildIndex?: 1 | 2
  series?: ForgeSeries
  published?: PublishedEntry
  publishable: boolean
}

/** By which a build is published, addressed and remembered. */
export const benchmarkRunKey = ({ runId, startedAt }: { runId?: string | null; startedAt: string }): string =>
  runId || `start-${startedAt}`

export const benchmarkSessionStartMs = ({ startedAt }: { startedAt: string }): number => Date.parse(startedAt) || 0
