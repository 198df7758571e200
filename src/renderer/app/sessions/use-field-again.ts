import { type RefObject, useEffect, useRef } from 'react'

/** A field that is disabled while its text is used loses the focus. After a failure it has it again. */
export function useFieldAgain<Field extends HTMLElement>(isBusy: boolean): RefObject<Field | null> {
  const field = useRef<Field>(null)
  useEffect(() => {
    if (!isBusy) field.current?.focus()
  }, [isBusy])
  return field
}
