import { useEffect, useEffectEvent, useRef } from 'react'
import { useLocation } from 'react-router'

type PagePart = 'series' | 'live' | 'session'

/**
 * Scrolls to the part of the page that the address asks for, once per navigation, and to a run that has just started.
 * Otherwise the user would only see the set-up for the next run, which is above both. Returns a function that creates
 * the ref for each part.
 */
export function useLedTo(asked: PagePart | undefined, begun: PagePart | undefined) {
  const { key } = useLocation()
  const parts = useRef<Partial<Record<PagePart, HTMLElement | null>>>({})
  const answered = useRef<string>(undefined)
  const lead = useEffectEvent((part: PagePart) => parts.current[part]?.scrollIntoView({ block: 'start' }))

  useEffect(() => {
    if (!asked || answered.current === key) return
    answered.current = key
    lead(asked)
  }, [asked, key])
  useEffect(() => {
    if (begun) lead(begun)
  }, [begun])

  return (part: PagePart) => (element: HTMLElement | null) => {
    parts.current[part] = element
  }
}
