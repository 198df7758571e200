import { useLayoutEffect, useState } from 'react'
import type { EngineGlancePush } from '../../shared/glance/glance-push.ts'
import { useEngineGlancePush } from '../serving/glance/glance-push-store.ts'
import { sendGlancePip } from '../serving/glance/glance-requests.ts'
import { EngineGlanceStack } from './card/engine-glance-stack.tsx'
import { usePointerDrag } from './card/use-pointer-drag.ts'

/** The page of the floating glance. The main process controls the window, so every button sends it a message. */
export function EngineGlanceDesktopRoot() {
  useLayoutEffect(() => {
    document.documentElement.style.background = 'transparent'
    Object.assign(document.body.style, { background: 'transparent', margin: '0', overflow: 'hidden' })
  }, [])
  const push = useEngineGlancePush()
  return push && <FloatingCard push={push} />
}

function reportSizeChanges(root: HTMLDivElement) {
  const report = () => {
    const { width, height } = root.getBoundingClientRect()
    if (width > 0 && height > 0) sendGlancePip({ type: 'size', width, height })
  }
  /**
   * Zooming changes the size of the card on the screen. If the card no longer fits in the window, this scales it down.
   */
  const fit = () => {
    const card = root.firstElementChild as HTMLElement
    const room = Math.min((innerWidth + 1) / root.offsetWidth, (innerHeight + 1) / root.offsetHeight)
    Object.assign(card.style, { scale: Math.min(room, 1), transformOrigin: 'top left' })
    report()
  }
  report()
  const observer = new ResizeObserver(report)
  observer.observe(root)
  window.addEventListener('resize', fit)
  return () => {
    observer.disconnect()
    window.removeEventListener('resize', fit)
  }
}

function FloatingCard({ push }: { push: EngineGlancePush }) {
  const { desktopCollapsed, desktopPlace, desktopHintSeen } = push.prefs
  // Decide only once whether to show the hint, because it counts as seen as soon as the window appears.
  const [hasHint, setHint] = useState(!desktopHintSeen)
  const [expanded, setExpanded] = useState(false)
  const dragHandlers = usePointerDrag({
    onStart: (screenX, screenY) => sendGlancePip({ type: 'drag-start', screenX, screenY }),
    onMove: (screenX, screenY) => sendGlancePip({ type: 'drag-move', screenX, screenY }),
    onEnd: () => sendGlancePip({ type: 'drag-end' }),
  })
  return (
    <div
      ref={reportSizeChanges}
      data-testid="engine-glance-desktop"
      className="inline-block w-max align-top"
      onPointerDownCapture={() => sendGlancePip({ type: 'press' })}
    >
      <EngineGlanceStack
        push={push}
        variant="desktop"
        collapsed={desktopCollapsed}
        expanded={expanded}
        corner={desktopPlace?.corner}
        closeHint={hasHint}
        dragHandlers={dragHandlers}
        onDismissHint={() => setHint(false)}
        onToggleExpanded={() => setExpanded(!expanded)}
        onOpenEngine={() => sendGlancePip({ type: 'open-engine' })}
        onOpenSession={(sessionId) => sendGlancePip({ type: 'open-session', sessionId })}
        onCollapsedChange={(collapsed) => sendGlancePip({ type: 'collapse', collapsed })}
        onClose={() => sendGlancePip({ type: 'close' })}
      />
    </div>
  )
}
