const PAUSE_MS = 30_000

/**
 * Returns a function that logs errors, but at most one every 30 seconds. For errors that may occur several times a
 * second.
 */
export function createThrottledErrorLog() {
  let last = Number.NEGATIVE_INFINITY
  return (sentence: string, error: unknown) => {
    if (Date.now() - last < PAUSE_MS) return
    last = Date.now()
    console.error(sentence, error)
  }
}
