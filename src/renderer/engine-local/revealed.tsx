import { type ReactNode, useEffect, useRef } from 'react'

/** Scrolls what came of an action into sight when it appears, since in a long form that may be far from the button. */
export function Revealed({ isWanted = true, children }: { isWanted?: boolean; children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null)
  const wasWanted = useRef(isWanted)
  useEffect(() => {
    if (wasWanted.current) frame.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  return (
    <div ref={frame} className="flex scroll-my-20 flex-col gap-3">
      {children}
    </div>
  )
}
