/** The steps of a run, in their order. */
export type RunPhaseKey =
  | 'open'
  | 'ask'
  | 'research'
  | 'synthesize'
  | 'review'
  | 'contracts'
  | 'split'
  | 'build'
  | 'integrate'
  | 'repair'
  | 'done'

export type RunPhasesObserved = Partial<Record<RunPhaseKey, true>>

/** Times are epoch times in ms. */
export interface PhaseSpan {
  start: number
  end: number | null
  /** Spent in the stretches that have ended. */
  ms: number
  /** When the stretch began that goes on. */
  since: number | null
}

export interface PhaseSpans {
  phases: Partial<Record<RunPhaseKey, PhaseSpan>>
  lastTs: number | null
}

export const EMPTY_PHASE_SPANS: PhaseSpans = { phases: {}, lastTs: null }

/** The stages of the checklist. They are not the run's steps: one is named `synthesis` here. */
export type PhaseTodoKey = Exclude<RunPhaseKey, 'synthesize'> | 'synthesis'

export type PhaseTodoState =
  'pending' | 'running' | 'done' | 'unverified' | 'failed' | 'judge_failed' | 'blocked' | 'skipped' | 'advisory'

export interface PhaseTodoItem {
  id: string
  /** What sort of row it is: a task's may have any id, also that of another row. */
  sort: 'task' | 'replan' | 'stuck' | 'other'
  label: string
  state: PhaseTodoState
  detail?: string
  device?: string
  advisory: boolean
  summary?: string
  description?: string
  files?: string[]
  judge?: { verdict: string; hint: string; action: string }
}

export interface PhaseTodoStage {
  key: PhaseTodoKey
  label: string
  items: PhaseTodoItem[]
  note?: string
  state: PhaseTodoState
  active: boolean
  counts: { done: number; total: number }
}
