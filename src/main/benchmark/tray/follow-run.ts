import type { BenchmarkFinished } from '../../../shared/benchmark/live-run'
import { updateTray } from '../../engine-monitor/engine-watch'
import type { BenchmarkTrayState } from '../run-state'

/** A build or a scoring attempt has begun. */
export const startBenchmarkTray = (): void => updateTray()

/** One has ended, and the tray says how for a while. */
export const showBenchmarkEnding = (_tray: BenchmarkTrayState, _nodes: number, _end: BenchmarkFinished): void =>
  updateTray()
