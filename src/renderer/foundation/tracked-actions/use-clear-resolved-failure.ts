import { useEffect, useRef } from 'react'

/**
 * Removes a failure that has been resolved in the meantime. `evidence` is the evidence, such as the model that is
 * running now, and is empty while there is none. A sign that was already there when the action failed doesn't count.
 */
export function useClearResolvedFailure(evidence: string, failure: unknown, clearFailure: () => void) {
  const seen = useRef({ sign: evidence, failure })
  useEffect(() => {
    const before = seen.current
    seen.current = { sign: evidence, failure }
    if (failure !== undefined && failure === before.failure && evidence && evidence !== before.sign) clearFailure()
  }, [evidence, failure, clearFailure])
}
