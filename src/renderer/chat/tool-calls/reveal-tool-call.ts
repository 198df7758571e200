import { useEffect, useState } from 'react'
import { scrollIntoViewWithIntent } from '../../foundation/kit/scroll-area.tsx'

const REVEAL = 'marlo:reveal-tool-call'

export const toolCallElementId = (toolCallId: string) => `tool-call-${toolCallId}`

/** Scrolls to the card of a tool call and has it show itself. */
export function revealToolCall(toolCallId: string) {
  const card = document.getElementById(toolCallElementId(toolCallId))
  scrollIntoViewWithIntent(card, { behavior: 'smooth', block: 'center' })
  window.dispatchEvent(new CustomEvent(REVEAL, { detail: { toolCallId } }))
}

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
