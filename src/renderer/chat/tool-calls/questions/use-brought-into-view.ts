import { type RefObject, useEffect } from 'react'
import { scrollIntoViewWithIntent } from '../../../foundation/kit/scroll-area.tsx'

/**
 * Brings a card into view when it asks something. Of several calls of one answer, the first is asked about while the
 * view follows the last. Whoever reads elsewhere is left alone.
 */
export function useBroughtIntoView(element: RefObject<HTMLElement | null>, isAsking: boolean) {
  useEffect(() => {
    const card = element.current
    if (!isAsking || !card) return
    let wasShown = false
    // The chat may be hidden now, and shown later.
    const observer = new ResizeObserver(() => {
      const isShown = card.offsetHeight > 0
      if (isShown && !wasShown) bringIntoView(card)
      wasShown = isShown
    })
    observer.observe(card)
    return () => observer.disconnect()
  }, [element, isAsking])
}

/** The card to which each conversation was brought last. */
const broughtTo = new WeakMap<Element, Element>()

function bringIntoView(card: HTMLElement) {
  const area = card.closest<HTMLElement>('[data-following]')
  if (!area) return
  const seen = area.getBoundingClientRect()
  const own = card.getBoundingClientRect()
  // The buttons are at its end.
  const isTooLong = own.height > seen.height
  if ((isTooLong || own.top >= seen.top) && own.bottom <= seen.bottom) return

  const isPartlySeen = (other: Element | undefined) => {
    const { top = 0, bottom = 0 } = other?.getBoundingClientRect() ?? {}
    return bottom > seen.top && top < seen.bottom
  }
  if (area.dataset.following !== 'true' && !isPartlySeen(card) && !isPartlySeen(broughtTo.get(area))) return
  broughtTo.set(area, card)
  scrollIntoViewWithIntent(card, { block: isTooLong ? 'end' : 'center' })
}
