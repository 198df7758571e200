import type { ModelFields } from './model-fields.ts'
import { isScore } from './verdict.ts'

export const seriesStages = [
  'preparing',
  'running',
  'between-builds',
  'finished',
  'failed',
  'cancelled',
  'interrupted',
] as const
export type SeriesStage = (typeof seriesStages)[number]

export const seriesBuildOutcomes = ['queued', 'running', 'scored', 'failed', 'cancelled', 'skipped'] as const
type SeriesBuildOutcome = (typeof seriesBuildOutcomes)[number]

/** One of the two builds. */
export interface ForgeSeriesBuild {
  index: 1 | 2
  /** Also its session's. */
  runId: string
  outcome: SeriesBuildOutcome
  /** ISO times */
  startedAt?: string
  endedAt?: string
  score?: number
  runKey?: string
  /** An amount of money. */
  billed?: string
  comparisonHash?: string
  comparisonProblem?: string
  error?: string
}

interface SeriesSummary {
  /** How many builds were scored and can be compared. */
  count: number
  median?: number
  min?: number
  max?: number
  provisional: boolean
  reason?: string
}

/** Two independent builds of one model, task and settings. */
export interface ForgeSeries {
  schemaVersion: 1
  id: string
  totalBuilds: 2
  provider: string
  model: string
  scorerVersion: string
  /** What both builds must have in common; empty until it is known. */
  inputHash: string
  modelFields: ModelFields
  startedAt: string
  endedAt?: string
  running: boolean
  cancelled: boolean
  stage: SeriesStage
  /** Build 2 waits until the board can be reached. */
  isBoardAway?: boolean
  currentBuild: 1 | 2
  builds: [ForgeSeriesBuild, ForgeSeriesBuild]
  summary: SeriesSummary
  error?: string
}

export const isSha256 = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)

export function summarizeSeries(builds: readonly ForgeSeriesBuild[]): SeriesSummary {
  const comparable = builds.filter(
    ({ outcome, comparisonProblem, comparisonHash, score }) =>
      outcome === 'scored' && !comparisonProblem && isSha256(comparisonHash) && isScore(score),
  )
  const [first, second] = comparable
  if (first && second && first.comparisonHash !== second.comparisonHash)
    return { count: 0, provisional: true, reason: 'The two builds used different benchmark inputs or fixtures.' }
  if (first && second && first.runId === second.runId)
    return { count: 0, provisional: true, reason: 'Both results name the same build.' }

  const problem = builds.find(({ comparisonProblem }) => comparisonProblem)?.comparisonProblem
  const reason = problem ? { reason: problem } : {}
  const scores = comparable.map(({ score }) => score!).sort((a, b) => a - b)
  const [min, max] = [scores[0], scores.at(-1)]
  if (min === undefined || max === undefined) return { count: 0, provisional: true, ...reason }
  return { count: scores.length, median: (min + max) / 2, min, max, provisional: scores.length !== 2, ...reason }
}

/**
 * Whether the two builds go to the board as one entry. Pages and the main process decide by this alone, so that nobody
 * who publishes one build posts two: a series that was cancelled has none, though both builds may be scored later.
 */
export const isPublishedAsPair = ({ running, stage, summary, builds }: ForgeSeries): boolean =>
  !running &&
  stage === 'finished' &&
  summary.count === 2 &&
  !summary.provisional &&
  builds.every(({ outcome }) => outcome === 'scored')

/** Whether a record that arrives, or its absence, may take the place of the one that is shown. */
export function seriesUpdateApplies(
  current: ForgeSeries | null | undefined,
  incoming: ForgeSeries | null | undefined,
): boolean {
  if (!current) return true
  if (!incoming || incoming.id !== current.id) return !current.running
  return incoming.currentBuild >= current.currentBuild && (current.running || !incoming.running)
}
