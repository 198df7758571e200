import { tickAnchorId } from '../../chat/loop/loop-tick.ts'
import { scrollToCard } from '../../chat/tool-calls/reveal-tool-call.ts'

/** Scrolls the chat to where a tick begins; false when the chat no longer holds it. */
export function scrollToTickMessage(messageId: string): boolean {
  const marker = document.getElementById(tickAnchorId(messageId))
  if (marker) scrollToCard(marker)
  return marker !== null
}
