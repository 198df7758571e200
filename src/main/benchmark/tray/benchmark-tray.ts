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
