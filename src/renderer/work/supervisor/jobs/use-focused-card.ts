import { useEffect, useRef } from 'react'
import { keepInView } from '../../../foundation/kit/keep-in-view.ts'

/** Keeps the card that the page was opened for at its top while more comes in, until the person's first move there. */
export function useFocusedCard(jobId: string | null, isThere: boolean) {
  const card = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another job is another wish
  useEffect(() => {
    const { current } = card
    return isThere && current ? keepInView(current, current.parentElement ?? current, { block: 'start' }) : undefined
  }, [jobId, isThere])
  return card
}
