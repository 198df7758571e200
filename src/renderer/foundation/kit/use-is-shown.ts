import { useEffect, useRef } from 'react'

/** For an answer that may come after its dialog was closed or its screen was left. */
export function useIsShown() {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return isShown
}
