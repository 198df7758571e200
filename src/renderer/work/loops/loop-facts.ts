import type { LoopCheckRun, LoopRecord, LoopStatus, LoopTick } from '../../../shared/protocol/loops.ts'
import { parseRfc3339, secondsBetween } from '../../../shared/time/times.ts'

export const lastTickOf = ({ ticks }: LoopRecord): LoopTick | undefined => ticks.at(-1)

export const endedTicksOf = ({ ticks }: LoopRecord): LoopTick[] => ticks.filter(({ endedAt }) => endedAt)

/** In these the time goes on as one looks at it. */
export const isLiveLoopStatus = (status: LoopStatus) =>
  status === 'running' || status === 'checking' || status === 'waiting'

/** Nothing when a time of it cannot be read. */
export function tickDurationSeconds({ startedAt, endedAt }: LoopTick, nowMs: number): number | undefined {
  const start = parseRfc3339(startedAt)
  const end = endedAt ? parseRfc3339(endedAt) : ({ ok: true, value: nowMs } as const)
  return start.ok && end.ok ? Math.max(0, secondsBetween(start.value, end.value)) : undefined
}

const sum = (counts: readonly (number | undefined)[]): number | undefined => {
  const known = counts.filter((count) => count !== undefined)
  return known.length > 0 ? known.reduce((all, count) => all + count, 0) : undefined
}

/** For how long the loop has worked. */
export const loopActiveSeconds = ({ ticks }: LoopRecord, nowMs: number) =>
  sum(ticks.map((tick) => tickDurationSeconds(tick, nowMs)))

export const loopTokenTotal = ({ ticks }: LoopRecord) => sum(ticks.map(({ tokens }) => tokens?.total))

export type TickOutcomeKind =
  'progress' | 'done' | 'goalMet' | 'blocked' | 'asked' | 'failed' | 'noReport' | 'stalled' | 'yielded' | 'stoppedByYou'

const kinds = {
  blocked: 'blocked',
  asked: 'asked',
  failed: 'failed',
  no_report: 'noReport',
  yielded: 'yielded',
  stopped_by_you: 'stoppedByYou',
} as const

/** What came of a tick. What the loop made of it counts more than what it said of itself. */
export function tickOutcomeKind(
  { n, outcome }: LoopTick,
  { statusReason }: Pick<LoopRecord, 'statusReason'>,
): TickOutcomeKind | undefined {
  if (!outcome) return
  if (outcome.kind !== 'progress' && outcome.kind !== 'done') return kinds[outcome.kind]
  if (statusReason?.kind === 'goal_met' && statusReason.n === n) return 'goalMet'
  if (statusReason?.kind === 'stalled' && statusReason.n === n) return 'stalled'
  return outcome.kind
}

function sameCheckResult(before: LoopTick | undefined, { check }: LoopTick): boolean {
  const earlier = before?.check
  if (!earlier || !check) return !earlier && !check
  return earlier.ran === check.ran && (earlier.exit ?? undefined) === (check.exit ?? undefined)
}

/** Nothing came of it that would be worth more than a line. Every tick rewrites the state file. */
export const isQuietTick = (
  tick: LoopTick,
  before: LoopTick | undefined,
  loop: Pick<LoopRecord, 'statusReason' | 'stateFile'>,
) =>
  tickOutcomeKind(tick, loop) === 'progress' &&
  tick.wrote.every((path) => path === loop.stateFile) &&
  Boolean(tick.report) &&
  sameCheckResult(before, tick)

const lastLineOf = (text: string) =>
  text
    .split(/\r?\n/)
    .findLast((line) => line.trim())
    ?.trim()

/** With what a check's output ended. */
export const lastOutputLine = ({ outputTail }: LoopCheckRun) => lastLineOf(outputTail)

export const lastTextLine = lastLineOf

/** Where the loop's state file is; nothing while nobody knows the chat's folder. */
export function resolveStateFilePath(path: string, workingDir: string | undefined): string | undefined {
  if (path.startsWith('/')) return path
  return workingDir && `${workingDir.replace(/\/+$/, '')}/${path}`
}
