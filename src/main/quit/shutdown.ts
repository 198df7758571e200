import { app, BrowserWindow } from 'electron'
import { endBenchmarks } from '../benchmark/runner/cancel-benchmark.ts'
import { closeDesktopControllerSocket } from '../benchmark/socket/desktop-controller-socket.ts'
import { stopEngineWatch } from '../engine-monitor/engine-watch.ts'
import { relaunchRequested } from '../windows/relaunch.ts'
import { isQuitting } from './quitting.ts'
import { staysWithoutWindow } from './stays-open.ts'

export function quitUnlessNeeded(): void {
  if (!staysWithoutWindow(isQuitting())) app.quit()
}

/** Asked again when an engine's own work has ended, for nothing else may happen after the last window has closed. */
export function quitWithoutWindows(): void {
  if (BrowserWindow.getAllWindows().length === 0) quitUnlessNeeded()
}

let ended = false

/** The frame announces the end again after the engines have stopped; this happens the first time. */
export function endOnce(): void {
  if (ended) return
  ended = true
  stopEngineWatch()
  closeDesktopControllerSocket()
  endBenchmarks()
  if (relaunchRequested()) app.relaunch()
}
