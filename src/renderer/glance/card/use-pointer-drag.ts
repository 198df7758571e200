import { type PointerEvent, useRef } from 'react'

export interface ScreenPoint {
  screenX: number
  screenY: number
}

/** Shorter movements don't count as a drag, because nobody holds the pointer perfectly still. */
const MIN_DRAG_PX = 4

export const isFarEnoughForDrag = (from: ScreenPoint, to: ScreenPoint) =>
  Math.hypot(to.screenX - from.screenX, to.screenY - from.screenY) >= MIN_DRAG_PX

/** Reports the pointer's position on the screen, not in the window, because dragging moves the window itself. */
export function usePointerDrag(handlers: {
  onStart: (screenX: number, screenY: number) => void
  onMove: (screenX: number, screenY: number) => void
  onEnd: (moved: boolean) => void
}) {
  const drag = useRef<(ScreenPoint & { moved: boolean }) | null>(null)
  const end = ({ currentTarget, pointerId }: PointerEvent) => {
    const ended = drag.current
    if (!ended) return
    drag.current = null
    if (currentTarget.hasPointerCapture(pointerId)) currentTarget.releasePointerCapture(pointerId)
    handlers.onEnd(ended.moved)
  }
  return {
    onPointerDown({ button, screenX, screenY, currentTarget, pointerId }: PointerEvent) {
      if (button !== 0) return
      drag.current = { screenX, screenY, moved: false }
      currentTarget.setPointerCapture(pointerId)
      handlers.onStart(screenX, screenY)
    },
    onPointerMove(event: PointerEvent) {
      if (!drag.current) return
      drag.current.moved ||= isFarEnoughForDrag(drag.current, event)
      if (drag.current.moved) handlers.onMove(event.screenX, event.screenY)
    },
    onPointerUp: end,
    onPointerCancel: end,
  }
}

export type DragHandlers = ReturnType<typeof usePointerDrag>
