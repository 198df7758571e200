import type { PlanConfidenceBreakdown } from '../../../shared/swarm/plan-confidence.ts'

/* What the event log of a run says, read into records. Times without a unit are epoch times in ms. */

export type ActivityKind =
  | 'phase'
  | 'brief'
  | 'config'
  | 'plan'
  | 'dispatch'
  | 'done'
  | 'fail'
  | 'review'
  | 'judge'
  | 'judge-act'
  | 'retarget'
  | 'retry'
  | 'note'
  | 'prereview'
  | 'smoke'

export type ActivityTone = 'good' | 'warn' | 'bad' | 'info'

/** One narrated line. */
export interface ActivityLine {
  kind: ActivityKind
  text: string
  /** One or more lines of detail; never empty. */
  sub?: string
  /** Missing for a neutral line. */
  tone?: ActivityTone
  /** Its number in its own list. */
  seq: number
  /** The time as the engine wrote it. */
  at?: string
}

export interface RunMeta {
  prompt: string
  plannerModel: string
  resumed?: { tasks: number; previouslyCompleted: number }
}

export interface RunPlanTask {
  id: string
  description?: string
  files: string[]
  deps: string[]
  difficulty: string
}

interface ClarifyTimeout {
  questions: number
  waitedSecs: number
}

export interface SwarmQa {
  question: string
  answer: string
  model: string
  questionFile: string
}

export interface KnownBug {
  text: string
  severity: string | null
}

/** What became of one finding that the repair worked on, in one of its rounds. */
export interface RepairFinding {
  round: number
  shard: string
  finding: string
  check: string | null
  repro: 'confirmed' | 'edited_first' | 'never_ran' | 'unobservable' | null
  decision: 'flipped' | 'still_failing' | 'regressed' | 'closed_by_sibling' | 'unverifiable' | null
  failsBefore: number | null
  failsAfter: number | null
  /** Null while it is worked on. */
  promoted: boolean | null
  conflicted: boolean
  unavailable: boolean
  promotionLost: boolean
  setupError: string | null
}

export interface RunVerdict {
  passed: boolean
  verified: boolean
  passedMeans: string | null
  remainingFindings: number | null
  shipped: string | null
  renderClassKnownBugs: number | null
}

export interface RunSummary {
  done: number
  failed: number
  totalMin: number | null
  perDevice: { node: string; device: string; dispatched: number; toolCalls: number; busyMs: number }[]
}

export interface RunOverview {
  generated: boolean
  runCommand: string | null
  runCommandVerified: boolean
  features: string[]
  engage: string | null
  next: string[]
}

/** All that follows from the event log alone. */
export interface RunFold {
  /** The last lines at a glance. */
  activity: ActivityLine[]
  /** The last lines of everything that is narrated. */
  verbose: ActivityLine[]
  meta: RunMeta | null
  plan: RunPlanTask[]
  /** What the run is doing, in a word. */
  phase: string
  finished: boolean
  confidence: PlanConfidenceBreakdown | null
  /** Below this confidence the engine asks. */
  askFloor: number | null
  confidenceTrail: number[]
  planConfidence: number | null
  summary: RunSummary | null
  startedAt: number | null
  overview: RunOverview | null
  /** Vesk settles the questions by herself when nobody answers. */
  proxy: { timedOut: ClarifyTimeout | null; isSettled: boolean }
  qa: SwarmQa[]
  /** When it was last told what became of the person's notes: each of them was then read, or passed over. */
  notesSettledAt: number | null
  knownActiveBugs: KnownBug[]
  repairFindings: RepairFinding[]
  verdict: RunVerdict | null
}

/** What is known of a run before its log is read. */
export const NO_RUN_FACTS: Omit<RunFold, 'activity' | 'verbose'> = {
  meta: null,
  plan: [],
  phase: '',
  finished: false,
  confidence: null,
  askFloor: null,
  confidenceTrail: [],
  planConfidence: null,
  summary: null,
  startedAt: null,
  overview: null,
  proxy: { timedOut: null, isSettled: false },
  qa: [],
  notesSettledAt: null,
  knownActiveBugs: [],
  repairFindings: [],
  verdict: null,
}
