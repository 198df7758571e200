import { useEffect, useRef } from 'react'

/**
 * Forgets a failure that is past. `sign` is what tells so, such as the model that runs by now, and empty while nothing
 * does. One that was there already when the action failed tells nothing.
 */
export function useForgetWhen(sign: string, failure: unknown, forget: () => void) {
  const seen = useRef({ sign, failure })
  useEffect(() => {
    const before = seen.current
    seen.current = { sign, failure }
    if (failure !== undefined && failure === before.failure && sign && sign !== before.sign) forget()
  }, [sign, failure, forget])
}
