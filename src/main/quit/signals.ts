import { app } from 'electron'
import { mainLog } from '../log/main-log.ts'
import { quitQuestion } from './close-guard.ts'
import { endOnce } from './shutdown.ts'

/** One Ctrl+C can arrive twice: from the terminal, and from the script that started Vesk. */
const SAME_MS = 1000

/**
 * The first signal quits in order. Whoever sends another one later does not want to wait, neither for engines nor for
 * the person's answer; but once that has kept Vesk open, the next one is a first one again.
 */
export function quitOnSignals(): void {
  let askedAt: number | null = null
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
    const question = quitQuestion()
    if (!question) return
    mainLog.info('Vesk asks in its window whether to stop what is still running. Press Ctrl+C again to stop it now.')
    void question.then((isAgreed) => {
      if (!isAgreed) askedAt = null
    })
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, take)
}
