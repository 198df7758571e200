import { useSyncExternalStore } from 'react'
import { formatRelativeTime } from '../../../shared/time/durations.ts'

const listeners = new Set<() => void>()
let timer: ReturnType<typeof setInterval> | undefined

/** Once a minute for all of them, and never while nobody can see the window. */
function subscribe(listener: () => void) {
  listeners.add(listener)
  timer ??= setInterval(() => {
    if (document.visibilityState === 'visible') for (const tell of listeners) tell()
  }, 60_000)
  return () => {
    listeners.delete(listener)
    if (listeners.size > 0) return
    clearInterval(timer)
    timer = undefined
  }
}

/** How long ago it was, in the least room. It stays true while one looks at it. */
export const RelativeTime = ({ time }: { time: string }) =>
  useSyncExternalStore(subscribe, () => formatRelativeTime(time))
