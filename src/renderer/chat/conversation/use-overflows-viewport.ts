import { type RefObject, useLayoutEffect, useState } from 'react'

/** A body higher than this part of the window is folded, down to `FOLDED` of it. */
const TALL = 1 / 3
const FOLDED = 0.2

/** The height in pixels to which an element is to be folded, when it is too tall for the window. */
export function useOverflowsViewport(element: RefObject<HTMLElement | null>, watched: unknown): number | undefined {
  const [folded, setFolded] = useState<number>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the watched value decides whether the element is there
  useLayoutEffect(() => {
    const node = element.current
    if (!node) return
    const measure = () => {
      // A hidden chat has no height.
      if (node.offsetHeight === 0) return
      setFolded(node.offsetHeight > window.innerHeight * TALL ? Math.round(window.innerHeight * FOLDED) : undefined)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(node)
    window.addEventListener('resize', measure)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', measure)
    }
  }, [element, watched])

  return folded
}
