import { useEffect, useRef } from 'react'

/**
 * Clears a failure once there is evidence that the problem has been resolved. `evidence` is a text such as the name of
 * the model that is running now, and is empty while there is none. Evidence that already existed when the action failed
 * doesn't count.
 */
export function useClearResolvedFailure(evidence: string, failure: unknown, clearFailure: () => void) {
  const seen = useRef({ sign: evidence, failure })
  useEffect(() => {
    const before = seen.current
    seen.current = { sign: evidence, failure }
    if (failure !== undefined && failure === before.failure && evidence && evidence !== before.sign) clearFailure()
  }, [evidence, failure, clearFailure])
}
