import { useCallback, useState } from 'react'
import { errorText } from '../../shared/error-text.ts'
import { keptIfSame } from '../../shared/kept-if-same.ts'
import { createAnswerOrder } from '../stores/answer-order.ts'

interface Loaded<T> {
  /** The last good answer. It stays while another is asked for, and when that fails. */
  value?: T
  error?: string
  isLoading: boolean
}

/** Something of the engine that a view reads again and again. `read` must stay the same function. */
export function useLoaded<T>(read: () => Promise<T>, fallback: string, logAs = fallback) {
  const [state, setState] = useState<Loaded<T>>({ isLoading: true })
  const [order] = useState(createAnswerOrder)

  /** Changes nothing on the screen before its answer is there. */
  const loadQuietly = useCallback(async () => {
    const isCurrent = order.ask()
    try {
      const value = await read()
      if (isCurrent()) setState((known) => keptIfSame(known, { value, isLoading: false }))
    } catch (failure) {
      console.error(logAs, failure)
      if (isCurrent()) setState(({ value }) => ({ value, error: errorText(failure, fallback), isLoading: false }))
    }
  }, [read, fallback, logAs, order])

  const load = useCallback(() => {
    setState(({ value }) => ({ value, isLoading: true }))
    return loadQuietly()
  }, [loadQuietly])

  const setError = (error: string | undefined) => setState((known) => ({ ...known, error }))

  return { ...state, load, loadQuietly, setError }
}
