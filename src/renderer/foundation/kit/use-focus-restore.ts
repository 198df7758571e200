import { useEffect, useRef } from 'react'

/**
 * Restores focus to a control that was disabled during some work, because keyboard users need it back. Call the
 * returned function before the work begins. The element that has focus at that moment regains it afterwards, unless
 * focus has moved elsewhere.
 */
export function useFocusRestore(isBusy: boolean): () => void {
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
