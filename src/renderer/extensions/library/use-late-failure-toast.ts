import { useEffect, useRef } from 'react'
import { toastError } from '../../foundation/toast/toast.ts'

/**
 * Returns a function that reports a failure in a toast if the component was unmounted in the meantime, or now shows
 * another subject. Otherwise the component shows the failure itself.
 */
export function useLateFailureToast(subject: string | undefined): (title: string, text: string) => void {
  const shown = useRef(subject)
  useEffect(() => {
    shown.current = subject
    return () => {
      shown.current = undefined
    }
  }, [subject])
  return (title, text) => {
    if (shown.current !== subject) toastError(title, text)
  }
}
