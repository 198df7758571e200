import { useSyncExternalStore } from 'react'

const listeners = new Set<() => void>()
let now = Date.now()
let timer: ReturnType<typeof setInterval> | undefined

function subscribe(listener: () => void) {
  listeners.add(listener)
  if (timer === undefined) {
    // While nobody looked, it stood still.
    now = Date.now()
    timer = setInterval(() => {
      now = Date.now()
      for (const tell of listeners) tell()
    }, 1000)
  }
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    clearInterval(timer)
    timer = undefined
  }
}

const standStill = () => () => {}

/**
 * The time in milliseconds, once a second. One timer serves every view, and none runs while nobody looks. A view that
 * has no use for it now says so.
 */
export function useSecondClock(isWanted = true): number {
  return useSyncExternalStore(isWanted ? subscribe : standStill, () => now)
}
