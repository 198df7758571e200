import { useEffect, useState } from 'react'

/**
 * Returns how many parts of some long content to render. The number grows by `step` at a time, so that the page stays
 * responsive.
 */
export function useRenderedCount(total: number, step: number): number {
  const [drawn, setDrawn] = useState(step)
  useEffect(() => {
    if (drawn >= total) return
    const timer = setTimeout(() => setDrawn(drawn + step))
    return () => clearTimeout(timer)
  }, [drawn, total, step])
  return drawn
}
