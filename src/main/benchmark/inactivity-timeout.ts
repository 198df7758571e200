const INACTIVITY_MS = 120_000

/** Aborts a request after two minutes of silence, however long the whole request takes. */
export function createInactivityTimeout(ms = INACTIVITY_MS) {
  const stop = new AbortController()
  const timer = setTimeout(() => stop.abort(new Error('No response for two minutes.')), ms)
  return { signal: stop.signal, reset: () => void timer.refresh(), end: () => clearTimeout(timer) }
}
