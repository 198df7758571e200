import { useSyncExternalStore } from 'react'

function subscribe(listener: () => void) {
  document.addEventListener('visibilitychange', listener)
  return () => document.removeEventListener('visibilitychange', listener)
}

/** Whether somebody may see the window. */
export const usePageVisible = () => useSyncExternalStore(subscribe, () => document.visibilityState !== 'hidden')
