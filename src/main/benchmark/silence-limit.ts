const SILENCE_MS = 120_000

/** Ends a request when nothing is heard of it for two minutes, however long it takes in all. */
export function silenceLimit(ms = SILENCE_MS) {
  const stop = new AbortController()
  const timer = setTimeout(() => stop.abort(new Error('Nothing was heard for two minutes.')), ms)
  return { signal: stop.signal, heard: () => void timer.refresh(), end: () => clearTimeout(timer) }
}
