const PAUSE_MS = 30_000

/** Writes an error that may come several times a second to the log, but not more often than every half minute. */
export function createRareError() {
  let last = Number.NEGATIVE_INFINITY
  return (sentence: string, error: unknown) => {
    if (Date.now() - last < PAUSE_MS) return
    last = Date.now()
    console.error(sentence, error)
  }
}
