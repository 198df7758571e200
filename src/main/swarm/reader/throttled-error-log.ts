const PAUSE_MS = 30_000

/** Logs an error that may occur several times a second, but at most every 30 seconds. */
export function createThrottledErrorLog() {
  let last = Number.NEGATIVE_INFINITY
  return (sentence: string, error: unknown) => {
    if (Date.now() - last < PAUSE_MS) return
    last = Date.now()
    console.error(sentence, error)
  }
}
