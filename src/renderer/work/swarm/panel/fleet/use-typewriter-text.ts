import { useEffect, useRef, useState } from 'react'
import { revealTypedText } from '../../run/reveal-typed-text.ts'
import { usePageVisible } from '../../run/use-page-visible.ts'
import { usePrefersReducedMotion } from '../../run/use-prefers-reduced-motion.ts'

const CHARS_PER_SEC = 110
/** A text that runs ahead by more is shown at once: nobody reads so fast. */
const FURTHEST_BEHIND = 240
/** Several letters at a time look the same, and each step draws the line anew. */
const STEP_S = 0.04

/** A growing text as if somebody typed it. Nothing runs while it stands still. */
export function useTypewriterText(text: string, charsPerSec = CHARS_PER_SEC): string {
  const isCalm = usePrefersReducedMotion()
  const isVisible = usePageVisible()
  const types = isVisible && !isCalm
  const typed = useRef(text)
  const [shown, setShown] = useState(text)

  useEffect(() => {
    const show = (next: string) => {
      typed.current = next
      setShown(next)
    }
    if (!types) return show(text)
    let frame = 0
    let last = performance.now()
    const type = (now: number) => {
      const deltaSeconds = (now - last) / 1000
      if (deltaSeconds >= STEP_S) {
        last = now
        const isFarBehind = text.length - typed.current.length > FURTHEST_BEHIND
        show(isFarBehind ? text : revealTypedText({ target: text, current: typed.current, charsPerSec, deltaSeconds }))
      }
      if (typed.current !== text) frame = requestAnimationFrame(type)
    }
    if (typed.current !== text) frame = requestAnimationFrame(type)
    return () => cancelAnimationFrame(frame)
  }, [text, types, charsPerSec])

  // Another text does not wait for the next step: until then the old one would stand under a new task.
  return types && text.startsWith(shown) ? shown : text
}
