import { useEffect, useEffectEvent } from 'react'

/** Hears the person come back to this window, for what they may have changed in another. */
export function useWindowFocus(listener: () => unknown) {
  const hear = useEffectEvent(listener)
  useEffect(() => {
    const onFocus = () => void hear()
    window.addEventListener('focus', onFocus)
    return () => window.removeEventListener('focus', onFocus)
  }, [])
}
