import { app, BrowserWindow } from 'electron'
import { backends } from '../backend/backends.ts'
import { endBenchmarks } from '../benchmark/runner/cancel-benchmark.ts'
import { closeDesktopControllerSocket } from '../benchmark/socket/desktop-controller-socket.ts'
import { stopEngineWatch } from '../engine-monitor/engine-watch.ts'
import { hasTray } from '../engine-monitor/tray/tray.ts'
import { anyAppDialogOpen } from '../windows/app-dialog.ts'
import { relaunchRequested } from '../windows/relaunch.ts'
import { isQuitting } from './quitting.ts'

/** Without a window Vesk goes on for an open question, for work that its engine still does, and on macOS for its tray icon. */
export function quitUnlessNeeded(): void {
  if (anyAppDialogOpen()) return
  if (!isQuitting() && backends.keepsApplicationOpen()) return
  if (process.platform === 'darwin' && hasTray()) return
  app.quit()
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
