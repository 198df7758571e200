import { app, BrowserWindow } from 'electron'
import { isBenchmarkAtWork } from '../benchmark/run-state.ts'
import { endBenchmarks } from '../benchmark/runner/cancel-benchmark.ts'
import { closeDesktopControllerSocket } from '../benchmark/socket/desktop-controller-socket.ts'
import { stopEngineWatch } from '../engine-monitor/engine-watch.ts'
import { relaunchRequested, startAgainAfterEnd } from '../windows/relaunch.ts'
import { isQuitting } from './quitting.ts'
import { staysWithoutWindow } from './stays-open.ts'

export function quitUnlessNeeded(): void {
  if (!staysWithoutWindow(isQuitting())) app.quit()
}

export function quitWithoutWindows(): void {
  if (BrowserWindow.getAllWindows().length === 0) quitUnlessNeeded()
}

/** Called when the work that kept Vesk open without a window has ended, because nothing else would quit Vesk then. */
export function quitAfterWork(): void {
  if (!isBenchmarkAtWork()) quitWithoutWindows()
}

let ended = false

/** Runs the final cleanup only once, even though the frame repeats its quit event after the engines have stopped. */
export function endOnce(): void {
  if (ended) return
  ended = true
  stopEngineWatch()
  closeDesktopControllerSocket()
  endBenchmarks()
  if (relaunchRequested()) startAgainAfterEnd()
}
