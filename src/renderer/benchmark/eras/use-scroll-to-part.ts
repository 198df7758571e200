import { useEffect, useEffectEvent, useRef } from 'react'
import { useLocation } from 'react-router'

type PagePart = 'series' | 'live' | 'session'

/**
 * Scrolls to the part of the page that the address asks for, once per navigation, and to a run that has just started.
 * Both are below the set-up for the next run, so the user might not see them otherwise. Returns a function that creates
 * the ref for each part.
 */
export function useScrollToPart(requestedPart: PagePart | undefined, startedPart: PagePart | undefined) {
  const { key } = useLocation()
  const parts = useRef<Partial<Record<PagePart, HTMLElement | null>>>({})
  const handledKey = useRef<string>(undefined)
  const scrollToPart = useEffectEvent((part: PagePart) => parts.current[part]?.scrollIntoView({ block: 'start' }))

  useEffect(() => {
    if (!requestedPart || handledKey.current === key) return
    handledKey.current = key
    scrollToPart(requestedPart)
  }, [requestedPart, key])
  useEffect(() => {
    if (startedPart) scrollToPart(startedPart)
  }, [startedPart])

  return (part: PagePart) => (element: HTMLElement | null) => {
    parts.current[part] = element
  }
}
