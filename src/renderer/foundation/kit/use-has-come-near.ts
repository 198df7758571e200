import { useEffect, useRef, useState } from 'react'

/** How far from the visible part of its scroll area an element counts as near. */
const AHEAD = '300px'

/** True from the first time that the element is about to be seen. */
export function useHasComeNear<Watched extends HTMLElement = HTMLDivElement>() {
  const element = useRef<Watched>(null)
  const [hasComeNear, setComeNear] = useState(false)
  useEffect(() => {
    if (hasComeNear) return
    const observer = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && setComeNear(true),
      { root: element.current!.closest('[data-radix-scroll-area-viewport]'), rootMargin: AHEAD },
    )
    observer.observe(element.current!)
    return () => observer.disconnect()
  }, [hasComeNear])
  return { element, hasComeNear }
}
