import { useEffect, useRef, useState } from 'react'

/** An element counts as near if it is at most this far from the visible part of its scroll area. */
const NEAR_MARGIN = '300px'

/** `hasBeenNear` becomes true when the element is about to be visible for the first time, and then stays true. */
export function useNearViewport<Watched extends HTMLElement = HTMLDivElement>() {
  const element = useRef<Watched>(null)
  const [hasBeenNear, setComeNear] = useState(false)
  useEffect(() => {
    if (hasBeenNear) return
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setComeNear(true),
      { root: element.current!.closest('[data-radix-scroll-area-viewport]'), rootMargin: NEAR_MARGIN },
    )
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [hasBeenNear])
  return { element, hasComeNear: hasBeenNear }
}
