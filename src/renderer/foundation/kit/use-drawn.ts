import { useEffect, useState } from 'react'

/** How many parts of something long to draw: `step` more at a time, so that the page stays awake. */
export function useDrawn(parts: number, step: number): number {
  const [drawn, setDrawn] = useState(step)
  useEffect(() => {
    if (drawn >= parts) return
    const timer = setTimeout(() => setDrawn(drawn + step))
    return () => clearTimeout(timer)
  }, [drawn, parts, step])
  return drawn
}
