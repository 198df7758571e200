import { handle } from '../channels'

/** No benchmark can be started yet, so none runs. */
export function registerBenchmarkChannels(): void {
  handle('benchmark-status', () => ({ running: false }))
  handle('benchmark-sessions', () => [])
}

export const activeBenchmarkRun = (): { releasePower(): void } | null => null
export const activeForgeSeries = (): object | null => null
export const benchmarkLaunching = (): boolean => false
export const cancelBenchmark = (_reason: string): void => {}
export const closeMediaServer = (): void => {}

/** What the tray says of a benchmark that runs or has just ended. Whoever changes it calls `updateTray`. */
export interface BenchmarkTray {
  isRunning: boolean
  /** Takes the place of the engine's title. */
  title: string | null
  /** For the other Macs of a split. */
  lines: string[]
  /** A click on one opens the benchmark's page. */
  rows: string[]
}

export const benchmarkTray = (): BenchmarkTray => ({ isRunning: false, title: null, lines: [], rows: [] })

export interface DesktopControllerSocket {
  env: Record<string, string>
  close(): void
}

/** The socket over which the engine starts benchmarks; there is none while benchmarks can't be started. */
export const ensureDesktopControllerSocket = async (): Promise<DesktopControllerSocket | null> => null
export const closeDesktopControllerSocket = (): void => {}
