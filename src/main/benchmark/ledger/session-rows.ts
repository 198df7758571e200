import { basename, dirname, join } from 'node:path'
import type { ModelFields } from '../../../shared/benchmark/model-fields.ts'
import type { SessionOutcome } from '../../../shared/benchmark/sessions.ts'
import type { TierMeans } from '../../../shared/benchmark/verdict.ts'
import { benchmarkSessionsDir, benchmarkWorkDir } from '../folders.ts'
import { isRunId } from './run-id.ts'

interface ScoringAttempt {
  id: string
  /** ISO time */
  startedAt: string
}

/** One build as it is remembered. */
export interface BenchmarkSessionRow {
  runId: string | null
  scorerVersion: string
  /** ISO times */
  startedAt: string
  endedAt?: string
  outcome: SessionOutcome
  score?: number
  tiers?: TierMeans
  nodes?: number
  /** Its folder is still the slot in which it was built. */
  slot: boolean
  /** The slot. It stays, to find the row by. */
  slotDir?: string
  /** The harness's word that the model's work was completed. */
  completionReceipt?: string
  /** Why the last attempt ended without a result. */
  scoringError?: string
  /** The oldest first. */
  scoringAttempts?: ScoringAttempt[]
  modelFields?: ModelFields
  engineSha256?: string
  /** Both or neither. */
  seriesId?: string
  buildIndex?: 1 | 2
}

/** Finds the row of a launch, also before its run has an id. */
export interface LaunchKey {
  startedAt: string
  slotDir?: string
  runId?: string | null
}

/** What a folder says of the run that was left in it. */
type SlotRunFacts = Pick<BenchmarkSessionRow, 'startedAt' | 'endedAt' | 'outcome' | 'score' | 'tiers'> & {
  runId: string
  slotDir: string
  scorerVersion?: string
}

/** The build's folder, whether or not it is there. */
export function sessionRunFolder({ slot, slotDir, runId }: BenchmarkSessionRow): string | undefined {
  if (slot) return slotDir
  return isRunId(runId) ? join(benchmarkSessionsDir(), runId) : undefined
}

/** Whether the build's folder goes when the person deletes its row. That of a single model was paid for, and stays. */
export const isFolderDeleted = ({ slot, slotDir = '' }: BenchmarkSessionRow): boolean =>
  !slot || (dirname(slotDir) === join(benchmarkWorkDir(), 'runs/build') && /^swarm-\d+node-r0$/.test(basename(slotDir)))

export const isRowOf =
  ({ runId, startedAt, slotDir }: LaunchKey) =>
  (row: BenchmarkSessionRow): boolean =>
    runId ? row.runId === runId : row.startedAt === startedAt && row.slotDir === slotDir

/** The rows, with the one of a run that has made room for the next. */
export function upsertSessionRow(rows: readonly BenchmarkSessionRow[], facts: SlotRunFacts): BenchmarkSessionRow[] {
  const known = rows.findIndex(({ runId }) => runId === facts.runId)
  const unnamed = rows.findLastIndex(({ slot, slotDir, runId }) => slot && slotDir === facts.slotDir && !runId)
  const at = known === -1 ? unnamed : known
  const stored = rows[at]
  const { endedAt, outcome, runId, slotDir } = facts
  const row: BenchmarkSessionRow = {
    ...stored,
    runId,
    scorerVersion: facts.scorerVersion ?? stored?.scorerVersion ?? 'unknown',
    startedAt: stored?.startedAt ?? facts.startedAt,
    endedAt,
    // Its verdict may have been damaged since. The score and the result are kept elsewhere too.
    outcome: stored?.outcome === 'finished' ? 'finished' : outcome,
    score: facts.score ?? stored?.score,
    tiers: facts.tiers ?? stored?.tiers,
    slot: false,
    slotDir,
  }
  return stored ? rows.with(at, row) : [...rows, row]
}

/** Nothing of an older run is left in a slot that was cleared. */
export const withoutSlot = (rows: readonly BenchmarkSessionRow[], slotDir: string): BenchmarkSessionRow[] =>
  rows.map((row) => (row.slot && row.slotDir === slotDir ? { ...row, slot: false } : row))
