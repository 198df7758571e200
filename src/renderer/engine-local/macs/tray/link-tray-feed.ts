const STEADY_INTERVAL_MS = 30_000
const SETTLING_INTERVAL_MS = 3000
const BURST_DURATION_MS = 12_000

/**
 * Calls `feed` immediately, and then repeatedly, but never while an earlier call is still running. The calls are
 * frequent while Link is connecting or has just changed, and rare otherwise. `feed` resolves to whether Link is
 * connecting.
 */
export function startLinkTrayFeed(feed: () => Promise<boolean>) {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isFeeding = false
  let isStopped = false
  let burstEndsAt = 0

  const feedNow = async () => {
    if (isFeeding || isStopped) return
    isFeeding = true
    clearTimeout(timer)
    const isSettling = await feed().catch(() => false)
    isFeeding = false
    if (!isStopped)
      timer = setTimeout(feedNow, isSettling || Date.now() < burstEndsAt ? SETTLING_INTERVAL_MS : STEADY_INTERVAL_MS)
  }
  void feedNow()

  return {
    feedNow,
    linkChanged: () => {
      burstEndsAt = Date.now() + BURST_DURATION_MS
      void feedNow()
    },
    stop: () => {
      isStopped = true
      clearTimeout(timer)
    },
  }
}
