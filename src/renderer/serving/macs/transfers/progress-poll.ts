export const PROGRESS_POLL_MS = 1000

/** Ticks while the store holds something in flight, and runs no timer otherwise. Answers what ends it. */
export function startProgressPoll(
  store: { subscribe: (listener: () => void) => () => void },
  isInFlight: () => boolean,
  tick: () => void,
): () => void {
  let timer: ReturnType<typeof setInterval> | undefined
  const rest = () => {
    clearInterval(timer)
    timer = undefined
  }
  const retime = () => {
    if (isInFlight()) timer ??= setInterval(poll, PROGRESS_POLL_MS)
    else rest()
  }
  // What is in flight may also end without a word in the store.
  const poll = () => {
    tick()
    retime()
  }
  const unsubscribe = store.subscribe(retime)
  retime()
  return () => {
    unsubscribe()
    rest()
  }
}
