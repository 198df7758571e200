import { useSyncExternalStore } from 'react'

const QUERY = '(prefers-reduced-motion: reduce)'
const preference = () => (typeof matchMedia === 'function' ? matchMedia(QUERY) : undefined)

function subscribe(listener: () => void) {
  const query = preference()
  query?.addEventListener('change', listener)
  return () => query?.removeEventListener('change', listener)
}

export const usePrefersReducedMotion = () => useSyncExternalStore(subscribe, () => preference()?.matches ?? false)
