import { isAmong, isListOf, isNumber, isShaped, isText, orAbsent, orNull } from '../checks.ts'
import { SERVING_WAYS, type ServingWay } from '../engine-status/serving-restore.ts'
import { type GlanceSwap, isSwapReport } from '../engine-status/swap-report.ts'
import type { NamedNode } from './glance-engine.ts'

export interface GlanceQuestion {
  sessionId: string
  sessionName: string
  question: string
}

/** What a turn waits for in the window that has it. */
export interface TurnQuestion {
  text: string
  /** The tool call that may not run before. */
  toolCallId?: string
}

export interface GlanceRunningRow {
  sessionId: string
  sessionName: string
  workingDir: string
  startedAt: string
  questions?: readonly TurnQuestion[]
}

/** The way that serves, and the nodes that stand for it. */
export type GlanceServing =
  { error: string } | { way: { kind: ServingWay; modelId: string; servedModelId: string }; nodes: NamedNode[] }

/** The sessions of all windows. */
export interface GlanceSessions {
  running: number
  needsYou: GlanceQuestion[]
  /** One for each running turn; absent without any. */
  runningKeys?: string[]
}

/** What one page knows of the sessions that run or wait for the person, and of its nodes. */
export interface GlanceSessionsReport extends GlanceSessions {
  runningRows?: readonly GlanceRunningRow[]
  serving?: GlanceServing | null
  swap?: GlanceSwap | null
}

const isServingError = isShaped({ error: isText })
const isServingWay = isShaped({
  way: isShaped({ kind: isAmong(SERVING_WAYS), modelId: isText, servedModelId: isText }),
  nodes: isListOf(isShaped<NamedNode>({ id: isText, name: isText })),
})

export const areTurnQuestions = isListOf(isShaped<TurnQuestion>({ text: isText, toolCallId: orAbsent(isText) }))

export const isGlanceSessionsReport = isShaped<GlanceSessionsReport>({
  running: isNumber,
  needsYou: isListOf(isShaped<GlanceQuestion>({ sessionId: isText, sessionName: isText, question: isText })),
  runningRows: orAbsent(
    isListOf(
      isShaped<GlanceRunningRow>({
        sessionId: isText,
        sessionName: isText,
        workingDir: isText,
        startedAt: isText,
        questions: orAbsent(areTurnQuestions),
      }),
    ),
  ),
  runningKeys: orAbsent(isListOf(isText)),
  serving: orAbsent(orNull((value) => isServingError(value) || isServingWay(value))),
  swap: orAbsent(orNull(isSwapReport)),
})

/** What several windows report counts once, but two calls of a turn may ask in the same words. */
function mergedQuestions(reports: readonly GlanceSessionsReport[]): GlanceQuestion[] {
  const merged: GlanceQuestion[] = []
  for (const { needsYou } of reports) {
    const ofOthers = [...merged]
    for (const asked of needsYou) {
      const isSame = ({ sessionId, question }: GlanceQuestion) =>
        sessionId === asked.sessionId && question === asked.question
      const at = ofOthers.findIndex(isSame)
      if (at < 0) merged.push(asked)
      else ofOthers.splice(at, 1)
    }
  }
  return merged
}

/** Windows that share a backend report the same turns and questions; each counts once. */
export function sumGlanceSessions(reports: readonly GlanceSessionsReport[]): GlanceSessions {
  const rows = reports.flatMap((report) => report.runningRows ?? [])
  const unnamed = reports.reduce((sum, report) => sum + (report.runningRows ? 0 : report.running), 0)
  const runningKeys = [...new Set(rows.map((row) => `${row.sessionId}@${row.startedAt}`))].sort()
  return {
    running: new Set(rows.map((row) => row.sessionId)).size + unnamed,
    needsYou: mergedQuestions(reports),
    ...(runningKeys.length > 0 && { runningKeys }),
  }
}
