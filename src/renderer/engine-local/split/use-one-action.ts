import { useState } from 'react'
import { type ActionError, failureText } from './split-texts.ts'

/** Which action runs, and how the last one failed. It is busy until `afterEach` has ended too. */
export function useOneAction<Key extends string>(afterEach?: () => unknown) {
  const [busy, setBusy] = useState<Key | null>(null)
  const [error, setError] = useState<ActionError | null>(null)

  /** Answers whether the work succeeded. */
  async function run(key: Key, failureLabel: string, work: () => Promise<unknown>): Promise<boolean> {
    setBusy(key)
    setError(null)
    try {
      await work()
      return true
    } catch (failure) {
      setError({ label: failureLabel, text: failureText(failure) })
      return false
    } finally {
      await afterEach?.()
      setBusy(null)
    }
  }

  return { busy, error, run }
}
