import type { ChildProcess } from 'node:child_process'
import { basename } from 'node:path'
import type { BenchmarkActivityRecord, BenchmarkPhase } from '../../shared/benchmark/activity.ts'
import type { CloudChoice } from '../../shared/benchmark/live-run.ts'
import type { ProviderErrorSummary } from '../../shared/benchmark/provider-errors.ts'
import type { ForgeSeries } from '../../shared/benchmark/series.ts'
import type { RunSampling } from '../../shared/swarm/run-sampling.ts'

/** Follows a file to which the engine appends. Null as long as there is none. */
export interface SinkReader<T> {
  read(): Promise<T | null>
}

/** What the tray says of a run, beside its phase and its time. */
export interface BenchmarkTrayState {
  scorerVersion: string
  /** Of a build by a single model. */
  model: string | null
  rescore: boolean
  callsUsed: number | null
  callBudget: number | null
  /** The harness has counted the calls itself. */
  callsFinal: boolean
  counter: SinkReader<number> | null
}

/** A build, or an attempt to score one again, whose process is there. */
export interface ActiveBenchmarkRun {
  child: ChildProcess
  /** The folder of the build. */
  workdir: string
  nodes: number
  /** ISO time at which the build began, also when it is scored again. */
  startedAt: string
  /** Since when it is being scored again. */
  activityStartedAt?: string
  /** A build of the fleet has one as soon as its engine has told it. */
  runId: string | null
  phase: BenchmarkPhase
  provider?: string
  /** Of a build by a single model. */
  choice?: CloudChoice
  sampling: RunSampling
  /** A valid verdict was read. */
  scored: boolean
  cancelled: boolean
  lastLine: string | null
  activity: BenchmarkActivityRecord
  releasePower(): void
  tray: BenchmarkTrayState
  providerErrors: { counter: SinkReader<ProviderErrorSummary>; summary: ProviderErrorSummary | null } | null
}

/** What goes to the board at this moment. */
export interface Publication {
  title: string
  /** By their run keys. None while nobody knows yet which build is meant. */
  builds: readonly string[]
}

/** All that the parts of the benchmark must agree on while they work. There is one run at a time. */
export const runState = {
  activeBenchmarkRun: null as ActiveBenchmarkRun | null,
  activeForgeSeries: null as ForgeSeries | null,
  /** From the first check of a start until its end is recorded. */
  benchmarkLaunching: false,
  /** What is being prepared is not to be started. */
  launchCancelled: false,
  /** A new score is taking the place of an old one. */
  benchmarkResultSaving: false,
  toolsInstallInProgress: false,
  publication: null as Publication | null,
  /** The builds whose files are being removed, by their run keys. */
  deletions: new Set<string>(),
  /** Nothing is started any more. */
  isEnding: false,
  /** Called when a run, a series, a scoring or a publication is over. With no window open, nothing else would end the application then. */
  onOver: () => {},
}

export const isBenchmarkActive = (): boolean =>
  Boolean(runState.activeBenchmarkRun || runState.activeForgeSeries || runState.benchmarkLaunching)

/** Whether anything of it would be cut off by the end of Vesk. */
export const isBenchmarkAtWork = (): boolean => isBenchmarkActive() || runState.publication !== null

/** Keeps all others from starting until this one is over. */
export async function whileLaunching<T>(launch: () => Promise<T>): Promise<T> {
  Object.assign(runState, { benchmarkLaunching: true, launchCancelled: false })
  try {
    return await launch()
  } finally {
    runState.benchmarkLaunching = false
  }
}

/** Fails with this sentence once what is being prepared is not wanted any more. */
export function demandStillWanted(sentence: string): void {
  if (runState.launchCancelled || runState.isEnding) throw new Error(sentence)
}

/** By which the engine's monitor knows the run; before its engine has named it, its folder's name. */
export const activeBenchmarkRunIds = (): string[] => {
  const run = runState.activeBenchmarkRun
  return run ? [run.runId ?? basename(run.workdir)] : []
}
