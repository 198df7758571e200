import { useRef, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'

/** Resolves when the decision is written, and rejects with what went wrong. */
export type Decide = (id: string, decision: string, text: string) => Promise<void>

/** Sends the decisions about one item, one at a time. It stays listed until the desk has read them. */
export function useDecision(id: string | undefined, onDecide: Decide) {
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string>()
  const running = useRef(false)
  const decide = async (decision: string, text = ''): Promise<boolean> => {
    if (running.current) return false
    running.current = true
    setBusy(true)
    setError(undefined)
    try {
      await onDecide(id ?? '', decision, text)
      return true
    } catch (reason) {
      setError(errorText(reason))
      return false
    } finally {
      running.current = false
      setBusy(false)
    }
  }
  return { decide, busy, error }
}
