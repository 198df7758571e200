import { type EngineActivity, engineStageOf } from './engine-readings.ts'
import type { EngineSnapshot } from './engine-snapshot.ts'
import { isSplitUp } from './split-report.ts'

/** The colour of what an engine is doing. Every screen and the tray take it from the rules here. */
export const ENGINE_PHASES = ['unloaded', 'idle', 'loading', 'reading', 'writing', 'held', 'failed'] as const
export type EnginePhase = (typeof ENGINE_PHASES)[number]

/** For what the main process draws; pages have tokens. */
export const PHASE_MARKS: Record<EnginePhase, { color: string; emoji: string }> = {
  unloaded: { color: '#27272a', emoji: '⚫' },
  idle: { color: '#71717a', emoji: '⚪' },
  loading: { color: '#f59e0b', emoji: '🟡' },
  reading: { color: '#2563eb', emoji: '🔵' },
  writing: { color: '#15803d', emoji: '🟢' },
  held: { color: '#c2410c', emoji: '🟠' },
  failed: { color: '#dc2626', emoji: '🔴' },
}

type Activity = EngineActivity | null | undefined
type State = string | null | undefined

const ACTIVITY_PHASES: Record<EngineActivity, EnginePhase> = {
  generating: 'writing',
  prefill: 'reading',
  queued: 'held',
  idle: 'idle',
  not_loaded: 'unloaded',
}

/** An engine that runs is idle until it is known to do something. */
export const phaseOfActivity = (activity: Activity): EnginePhase => (activity ? ACTIVITY_PHASES[activity] : 'idle')

/** Of the state in this Mac's engine status; `isUnreachable` when that could not be read. */
export function phaseOfSingleState(state: State, isUnreachable: boolean, activity?: Activity): EnginePhase {
  if (!state) return isUnreachable ? 'failed' : 'unloaded'
  if (state === 'running') return phaseOfActivity(activity)
  if (state === 'mounting') return 'loading'
  if (state === 'failed') return 'failed'
  return state === 'stopped' ? 'unloaded' : 'idle'
}

/** Of a snapshot's mode; none while that is unknown. */
export function phaseOfSingle({ mode, stats }: Pick<EngineSnapshot, 'mode' | 'stats'>): EnginePhase | null {
  if (mode === 'unknown') return null
  if (mode === 'off') return 'unloaded'
  if (mode === 'failed') return 'failed'
  return mode === 'running' ? phaseOfActivity(stats && engineStageOf(stats)) : 'loading'
}

export function phaseOfRouteState(state: State, activity?: Activity): EnginePhase {
  if (state === 'mounting' || state === 'reconnecting') return 'loading'
  if (state === 'failed') return 'failed'
  return state === 'off' ? 'unloaded' : phaseOfActivity(activity)
}

export const isTransitionalSplitState = (state: State) =>
  state === 'preflight' || state === 'starting' || state === 'stopping'

function phaseOfSettledWord(word: State): EnginePhase {
  if (word === 'serving') return 'writing'
  if (word === 'failed') return 'failed'
  return word === 'stopped' ? 'unloaded' : 'idle'
}

export function phaseOfSplit(state: State, admissionOpen: boolean, activity?: Activity): EnginePhase {
  if (isSplitUp(state) && !admissionOpen) return 'held'
  if (isSplitUp(state) && activity) return phaseOfActivity(activity)
  return isTransitionalSplitState(state) ? 'loading' : phaseOfSettledWord(state)
}

/** Of one Mac of a split. */
export const phaseOfStartWord = (word: State): EnginePhase =>
  ['makingRoom', 'warming', 'preflight', 'loading'].includes(word ?? '') ? 'loading' : phaseOfSettledWord(word)

export const phaseOfHosting = (state: State): EnginePhase =>
  state === 'loading' || state === 'failed' ? state : 'idle'
