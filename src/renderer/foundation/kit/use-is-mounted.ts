import { useEffect, useRef } from 'react'

/**
 * Returns a ref that is true while the component is mounted. For responses that may arrive after a dialog was closed or
 * the user has left a screen.
 */
export function useIsMounted() {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return isShown
}
