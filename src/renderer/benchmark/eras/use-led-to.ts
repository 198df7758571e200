import { useEffect, useEffectEvent, useRef } from 'react'
import { useLocation } from 'react-router'

type PagePart = 'series' | 'live' | 'session'

/**
 * Leads to what an address asks for, once for each time that it is asked, and to what has just begun. The set-up of the
 * next run stands above both. Answers by what the page names its parts.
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
