import { useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { type ProviderWork, useProviderWork } from '../use-provider-work.ts'

/**
 * A dialog of several steps, which does one thing at a time. A failure is shown, and what was entered stays. `first` hears
 * of what an earlier opening had begun and not done yet, and `onDone` when it has gone well.
 */
export function useSetupSteps<Step extends string>(
  first: (begun: ProviderWork['unfinished']) => Step,
  provider: { id: string; name: string; onDone: () => void },
) {
  const { name, doing, unfinished, failure, attempt, ...work } = useProviderWork(
    provider.id,
    provider.name,
    provider.onDone,
  )
  const [step, show] = useState(() => first(unfinished))
  const [isReading, setReading] = useState(false)
  const [readError, setReadError] = useState<string>()
  const forget = () => {
    setReadError(undefined)
    work.forget()
  }
  return {
    step,
    goTo: (next: Step) => {
      forget()
      show(next)
    },
    forget,
    name,
    doing,
    isReading,
    isBusy: work.isBusy || isReading,
    error: failure?.text ?? readError,
    /** Asks for what a step shows. It is of no interest to somebody who has left. */
    read: async (reading: () => Promise<unknown>) => {
      setReadError(undefined)
      setReading(true)
      await reading().catch((reason) => setReadError(errorText(reason)))
      setReading(false)
    },
    attempt: (attempted: Parameters<typeof attempt>[0]) => {
      setReadError(undefined)
      return attempt(attempted)
    },
  }
}
