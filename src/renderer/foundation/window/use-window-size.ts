import { useSyncExternalStore } from 'react'

function followResize(listener: () => void) {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

/** The number that `read` makes of the window's size, kept up to date. */
export const useWindowSize = (read: (size: Pick<Window, 'innerWidth' | 'innerHeight'>) => number): number =>
  useSyncExternalStore(followResize, () => read(window))
