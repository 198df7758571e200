import { useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'

/** A dialog of several steps, which does one thing at a time. A failure is shown, and what was entered stays. */
export function useSetupSteps<Step extends string, Busy extends string>(first: Step) {
  const [step, show] = useState(first)
  const [busy, setBusy] = useState<Busy>()
  const [error, setError] = useState<string>()
  return {
    step,
    goTo: (next: Step) => {
      setError(undefined)
      show(next)
    },
    busy,
    isBusy: busy !== undefined,
    error,
    /** True when it was done. */
    attempt: async (what: Busy, work: () => Promise<unknown>): Promise<boolean> => {
      setBusy(what)
      setError(undefined)
      try {
        await work()
        return true
      } catch (reason) {
        setError(errorText(reason))
        return false
      } finally {
        setBusy(undefined)
      }
    },
  }
}
