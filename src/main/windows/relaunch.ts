import { app } from 'electron'

let relaunchOnQuit = false

/** Quits, and starts again once everything has ended. */
export function requestRelaunch(): void {
  relaunchOnQuit = true
  app.quit()
}

/** A quit that the person refused takes its restart with it. */
export function forgetRelaunch(): void {
  relaunchOnQuit = false
}

export const relaunchRequested = (): boolean => relaunchOnQuit
