import { useEffect, useRef } from 'react'
import { scrollIntoViewWithIntent } from '../../../foundation/kit/scroll-area.tsx'

/**
 * Brings a question into view while it waits. Of several calls of one answer, the first is asked about while the view
 * follows the last. Whoever reads elsewhere is left alone.
 */
export function useBroughtIntoView(isWaiting: boolean) {
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const question = element.current
    if (!isWaiting || !question) return
    let wasShown = false
    // The chat may be hidden now, and shown later.
    const observer = new ResizeObserver(() => {
      const isShown = question.offsetHeight > 0
      if (isShown && !wasShown) bringIntoView(question)
      wasShown = isShown
    })
    observer.observe(question)
    return () => observer.disconnect()
  }, [isWaiting])
  return element
}

function bringIntoView(question: HTMLElement) {
  const area = question.closest<HTMLElement>('[data-following]')
  if (!area) return
  const [own, seen] = [question.getBoundingClientRect(), area.getBoundingClientRect()]
  const isWhole = own.top >= seen.top && own.bottom <= seen.bottom
  const isPartlySeen = own.bottom > seen.top && own.top < seen.bottom
  if (!isWhole && (isPartlySeen || area.dataset.following === 'true'))
    scrollIntoViewWithIntent(question, { block: 'center' })
}
