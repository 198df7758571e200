import { useMemo } from 'react'
import { useLocation } from 'react-router'

/**
 * Answers whether the person is still at the address for which this was drawn. Whoever leaves has another one at once,
 * but sees the screen that they left until the next one is loaded.
 */
export function useIsHere(): () => boolean {
  const location = useLocation()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the window's address is read anew at each new place
  return useMemo(() => {
    // The router may write the same address in another way.
    const address = window.location.hash
    return () => window.location.hash === address
  }, [location])
}
