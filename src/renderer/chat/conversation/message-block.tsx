import { memo, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { cn } from '../../foundation/look/cn.ts'
import { columnClass } from '../column.ts'
import type { Row } from './conversation-rows.ts'
import { IsLaidOut } from './is-laid-out.ts'
import { MessageRow } from './message-row.tsx'

/** What a message is likely to take, until it has been seen. */
const ROW_HEIGHT = 140

/**
 * What is far from being seen is not laid out. A block keeps the height that it had when it was seen last, and it is as
 * wide as the page, since it cuts off what reaches beyond it. That would hold a part captive that floats over the window,
 * so such a part says `data-lifted`.
 */
export const MessageBlock = memo(function MessageBlock({ rows }: { rows: readonly Row[] }) {
  const block = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const [isLaidOut, setLaidOut] = useState(false)

  useLayoutEffect(() => {
    const ending = new AbortController()
    block.current!.addEventListener(
      'contentvisibilityautostatechange',
      (event) => setLaidOut(!(event as ContentVisibilityAutoStateChangeEvent).skipped),
      ending,
    )
    // That event comes after the first painting, which is too late for a message that has to be folded.
    const observer = new ResizeObserver(([entry]) => {
      if (entry!.contentRect.height === 0) return
      observer.disconnect()
      flushSync(() => setLaidOut(true))
    })
    observer.observe(content.current!)
    return () => {
      ending.abort()
      observer.disconnect()
    }
  }, [])

  return (
    <div
      ref={block}
      className={cn(columnClass, '[content-visibility:auto] has-data-lifted:[content-visibility:visible]')}
      style={{ containIntrinsicHeight: `auto ${rows.length * ROW_HEIGHT}px` }}
    >
      <div ref={content}>
        <IsLaidOut value={isLaidOut}>
          {rows.map((row) => (
            <MessageRow key={row.key} row={row} />
          ))}
        </IsLaidOut>
      </div>
    </div>
  )
})
