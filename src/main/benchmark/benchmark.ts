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

export interface DesktopControllerSocket {
  env: Record<string, string>
  close(): void
}

/** The socket over which the engine starts benchmarks; there is none while benchmarks can't be started. */
export const ensureDesktopControllerSocket = async (): Promise<DesktopControllerSocket | null> => null
export const closeDesktopControllerSocket = (): void => {}
