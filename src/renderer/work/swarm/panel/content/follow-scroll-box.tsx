import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Button } from '../../../../foundation/kit/button.tsx'
import { ScrollBox } from '../../../../foundation/kit/scroll-box.tsx'
import { cn } from '../../../../foundation/look/cn.ts'

/** So many pixels from its end a box still counts as at the end. */
const NEAR_END = 40

/** Keeps a box at its end while its content grows, until the person scrolls up. */
export function useFollowedEnd(growth: unknown) {
  const box = useRef<HTMLElement>(null)
  const end = useRef<HTMLDivElement>(null)
  const isFollowing = useRef(true)
  const [seen, setSeen] = useState(true)

  const setFollowing = (next: boolean) => {
    isFollowing.current = next
    setSeen(next)
  }
  const toEnd = () => {
    if (box.current) box.current.scrollTop = box.current.scrollHeight
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: it stands for the content
  useLayoutEffect(() => {
    if (isFollowing.current) toEnd()
  }, [growth])

  useEffect(() => {
    const root = box.current!
    // Rows also grow by themselves, and a wide window breaks lines elsewhere.
    const resized = new ResizeObserver(() => {
      if (isFollowing.current) root.scrollTop = root.scrollHeight
    })
    resized.observe(root)
    for (const child of root.children) resized.observe(child)
    const watched = new IntersectionObserver(
      (entries) => {
        isFollowing.current = entries.at(-1)!.isIntersecting
        setSeen(isFollowing.current)
      },
      { root, rootMargin: `0px 0px ${NEAR_END}px 0px` },
    )
    watched.observe(end.current!)
    return () => {
      resized.disconnect()
      watched.disconnect()
    }
  }, [])

  return {
    box,
    end,
    isFollowing: seen,
    follow: () => {
      setFollowing(true)
      toEnd()
    },
    toStart: () => {
      setFollowing(false)
      box.current!.scrollTop = 0
    },
  }
}

/** A box for a text that grows: it shows the newest part, like a terminal, until the person scrolls up. */
export function FollowScrollBox({
  growth,
  hasStart = false,
  label,
  className,
  children,
}: {
  /** Changes whenever the content has grown. */
  growth: unknown
  /** Offers the way to the start, for a text that is there from its first word. */
  hasStart?: boolean
  label: string
  className?: string
  /** A text of which only the newest part is there would move under whoever reads further up. */
  children: ReactNode | ((isFollowing: boolean) => ReactNode)
}) {
  const { box, end, isFollowing, follow, toStart } = useFollowedEnd(growth)
  return (
    <div className="relative min-h-0 flex-1">
      <ScrollBox ref={box} role="region" aria-label={label} className={cn('h-full overflow-x-hidden', className)}>
        <div>{typeof children === 'function' ? children(isFollowing) : children}</div>
        <div ref={end} className="h-px" />
      </ScrollBox>
      {hasStart && (
        <Button
          size="sm"
          aria-label="Jump to the start of this log"
          onClick={toStart}
          className="absolute top-2 right-4"
        >
          ↑ start
        </Button>
      )}
      {!isFollowing && (
        <Button
          size="sm"
          variant="primary"
          aria-label={hasStart ? 'Back to the end of this log' : 'Follow the newest text'}
          onClick={follow}
          className="absolute right-4 bottom-2"
        >
          {hasStart ? '↓ end' : '↓ follow'}
        </Button>
      )}
    </div>
  )
}
