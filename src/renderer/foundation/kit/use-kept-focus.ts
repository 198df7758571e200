import { useEffect, useRef } from 'react'

/**
 * A control that is disabled loses the focus, and whoever works by keyboard has to get it back. Call the answered function
 * before the work begins: what has the focus then has it again afterwards, unless it is elsewhere by now.
 */
export function useKeptFocus(isBusy: boolean): () => void {
  const focused = useRef<Element>(null)
  useEffect(() => {
    if (isBusy) return
    if (document.activeElement === document.body)
      (focused.current as HTMLElement | null)?.focus({ preventScroll: true })
    focused.current = null
  }, [isBusy])
  return () => {
    focused.current = document.activeElement
  }
}
