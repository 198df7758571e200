import { useEffect, useState } from 'react'
import { scrollIntoViewWithIntent } from '../../foundation/kit/scroll-area.tsx'

const REVEAL = 'marlo:reveal-tool-call'

export const toolCallElementId = (toolCallId: string) => `tool-call-${toolCallId}`

/** Scrolls to the card of a tool call and has it show itself. */
export function revealToolCall(toolCallId: string) {
  window.dispatchEvent(new CustomEvent(REVEAL, { detail: { toolCallId } }))
  // Content that changes its height ends a smooth scroll: the card has to be open by then.
  afterFrames(2, () => {
    const card = document.getElementById(toolCallElementId(toolCallId))
    if (card) scrollToCard(card)
  })
}

/** In a long chat, what lies between has no height of its own until it is seen, so that a far way is jumped. */
export function scrollToCard(card: Element, jumps = 3) {
  const { top, bottom } = card.getBoundingClientRect()
  const isFar = jumps > 0 && (bottom < -window.innerHeight || top > 2 * window.innerHeight)
  scrollIntoViewWithIntent(card, { behavior: isFar ? 'instant' : 'smooth', block: 'center' })
  if (isFar) afterFrames(2, () => scrollToCard(card, jumps - 1))
}

const afterFrames = (count: number, act: () => void): unknown =>
  count === 0 ? act() : requestAnimationFrame(() => afterFrames(count - 1, act))

/** How often the card has been asked to show itself. */
export function useToolCallReveal(toolCallId: string): number {
  const [times, setTimes] = useState(0)
  useEffect(() => {
    const heard = (event: Event) => {
      if ((event as CustomEvent<{ toolCallId: string }>).detail.toolCallId === toolCallId) setTimes((n) => n + 1)
    }
    window.addEventListener(REVEAL, heard)
    return () => window.removeEventListener(REVEAL, heard)
  }, [toolCallId])
  return times
}
