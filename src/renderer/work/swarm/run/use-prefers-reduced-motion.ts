import { useSyncExternalStore } from 'react'

const QUERY = '(prefers-reduced-motion: reduce)'
const matchReducedMotion = () => (typeof matchMedia === 'function' ? matchMedia(QUERY) : undefined)

function subscribe(listener: () => void) {
  const query = matchReducedMotion()
  query?.addEventListener('change', listener)
  return () => query?.removeEventListener('change', listener)
}

export const usePrefersReducedMotion = () =>
  useSyncExternalStore(subscribe, () => matchReducedMotion()?.matches ?? false)
