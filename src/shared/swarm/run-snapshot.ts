import type { LaneDigest } from './lane-digest.ts'
import type { PlanConfidenceBreakdown } from './plan-confidence.ts'

/** One line of a run's event log. The fields of its kind come as another program wrote them. */
export interface SwarmRunEvent extends Record<string, unknown> {
  event?: unknown
  /** ISO time */
  ts?: unknown
}

export interface ClarifyQuestion {
  question: string
  options: string[]
  /** The open decision that the answer settles. */
  resolves?: string
}

export interface SwarmClarify {
  /** Whether nobody has answered yet. */
  pending: boolean
  questions: ClarifyQuestion[]
  planConfidence?: number
  confidence: PlanConfidenceBreakdown | null
  /** Where the answers are to be written. */
  answerPath: string
  mtime: number | null
}

/** All that the run folder of a working folder says about its current run. Times are epoch times in ms. */
export interface SwarmRunSnapshot {
  runId: string
  /** The folder whose `.swarm` holds the run; it is steered through this one. */
  dir: string
  /** When its event log or a lane was last written. */
  mtime: number
  /** The last sign of life, or the moment of the exit. */
  heartbeat: number | null
  heartbeatExited: boolean
  events: SwarmRunEvent[]
  /** Rises when the event log begins anew; 0 when it could not be read. */
  generation: number
  activity: Record<string, LaneDigest>
  activityMtimes: Record<string, number>
  clarify: SwarmClarify | null
  pauseRequested: boolean
}
