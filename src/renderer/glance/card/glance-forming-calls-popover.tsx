import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import type { FormingCalls } from '../../chat/working/forming-calls.ts'
import { layers, surfaces } from '../../foundation/look/class-maps.ts'
import { cn } from '../../foundation/look/cn.ts'
import { FormingCallsPanel } from './forming-calls-panel.tsx'

const [GAP, EDGE, WIDEST] = [8, 16, 560]

/** Returns a position to the right of the card, aligned with its lower edge. */
function positionNextToCard({ right, bottom }: DOMRect) {
  const left = right + GAP
  return {
    left,
    bottom: window.innerHeight - bottom,
    width: Math.max(0, Math.min(WIDEST, window.innerWidth - left - EDGE)),
    maxHeight: Math.max(0, bottom - EDGE),
  }
}

export function GlanceFormingCallsPopover({
  forming,
  card,
  onClose,
}: {
  forming: FormingCalls
  card: RefObject<HTMLElement | null>
  onClose: () => void
}) {
  const [box, setBox] = useState<ReturnType<typeof positionNextToCard> | null>(null)
  useLayoutEffect(() => {
    const measure = () => setBox(card.current && positionNextToCard(card.current.getBoundingClientRect()))
    measure()
    window.addEventListener('resize', measure)
    return () => window.removeEventListener('resize', measure)
  }, [card])

  const closeOnEscape = useEffectEvent(({ key }: KeyboardEvent) => key === 'Escape' && onClose())
  useEffect(() => {
    const listener = (event: KeyboardEvent) => closeOnEscape(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])

  if (!box) return null
  return createPortal(
    // biome-ignore lint/a11y/noNoninteractiveTabindex: scrollable with the keyboard
    <div tabIndex={0} style={box} className={cn('fixed overflow-y-auto', layers.overlay, surfaces.overlay)}>
      <FormingCallsPanel forming={forming} />
    </div>,
    document.body,
  )
}
