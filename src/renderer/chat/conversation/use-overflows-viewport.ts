import { type RefObject, use, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import { IsLaidOut } from './is-laid-out.ts'

/** A body higher than this part of the window is folded, down to `FOLDED` of it. */
const TALL = 1 / 3
const FOLDED = 0.2

/** The height in pixels to which an element is to be folded, when it is too tall for the window. */
export function useOverflowsViewport(element: RefObject<HTMLElement | null>, watched: unknown): number | undefined {
  const [folded, setFolded] = useState<number>()
  const isLaidOut = use(IsLaidOut)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the watched value decides whether the element is there
  useEffect(() => {
    const node = element.current
    if (!node || !isLaidOut) return
    const measure = (height: number) => {
      // What is not drawn, such as a hidden chat, has no height.
      if (height === 0) return
      const next = height > window.innerHeight * TALL ? Math.round(window.innerHeight * FOLDED) : undefined
      // At once, so that nobody sees the whole of it for a moment.
      flushSync(() => setFolded(next))
    }
    // The height is never asked for: that would lay out the whole conversation for every message of it.
    const observer = new ResizeObserver(([entry]) => measure(entry!.borderBoxSize[0]!.blockSize))
    const resized = () => measure(node.offsetHeight)
    observer.observe(node)
    window.addEventListener('resize', resized)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', resized)
    }
  }, [element, watched, isLaidOut])

  return folded
}
