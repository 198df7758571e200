import { app, powerMonitor } from 'electron'
import { mainLog } from '../log/main-log.ts'
import { quitQuestion, quitUnasked } from './close-guard.ts'
import { endOnce } from './shutdown.ts'

/** One Ctrl+C can arrive twice: from the terminal, and from the script that started Vesk. */
const SAME_MS = 1000

/**
 * The first signal quits in order. Whoever sends another one later does not want to wait, neither for engines nor for
 * the person's answer; but once that has kept Vesk open, the next one is a first one again.
 */
export function quitOnSignals(): void {
  let askedAt: number | null = null
  quitQuestion.onAsked = () => {
    if (askedAt === null) return
    mainLog.info('Vesk asks in its window whether to stop what is still running. Press Ctrl+C again to stop it now.')
  }
  quitQuestion.onKept = () => {
    askedAt = null
  }
  const take = () => {
    const now = performance.now()
    if (askedAt !== null && now - askedAt < SAME_MS) return
    if (askedAt !== null) {
      endOnce()
      app.exit(1)
      return
    }
    askedAt = now
    app.quit()
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, take)
}

/** A system that goes down waits for nobody's answer, but gives Vesk a moment to end in order. */
export function quitOnShutdown(): void {
  // The frame hands over its event, of which its types do not tell.
  powerMonitor.on('shutdown', (...[event]: Electron.Event[]) => {
    event?.preventDefault()
    quitUnasked()
  })
}
