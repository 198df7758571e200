import { useEffect, useRef } from 'react'
import { toastError } from '../../foundation/toast/toast.ts'

/** Tells a failure in a toast if its place has gone meanwhile, or shows another subject by now. */
export function useLateFailure(subject: string | undefined): (title: string, text: string) => void {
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
