const HIDDEN_INTERVAL_MS = 15_000

/** Runs at once and then at its pace while the window is seen, and slowly while it is not. Answers what ends it. */
export function startVisibilityInterval(intervalMs: number, run: (isHidden: boolean) => void): () => void {
  let timer: ReturnType<typeof setInterval> | undefined
  const retime = () => {
    clearInterval(timer)
    const isHidden = document.visibilityState !== 'visible'
    timer = setInterval(() => run(isHidden), isHidden ? Math.max(intervalMs, HIDDEN_INTERVAL_MS) : intervalMs)
    if (!isHidden) run(false)
  }
  document.addEventListener('visibilitychange', retime)
  retime()
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', retime)
  }
}
