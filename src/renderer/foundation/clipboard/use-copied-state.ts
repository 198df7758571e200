import { useEffect, useState } from 'react'

/** Returns whether something was copied a moment ago, and a function to call after copying. */
export function useCopiedState(shownMs = 2000): [isCopied: boolean, noteCopy: () => void] {
  const [copies, setCopies] = useState(0)
  useEffect(() => {
    if (copies === 0) return
    const timer = setTimeout(() => setCopies(0), shownMs)
    return () => clearTimeout(timer)
  }, [copies, shownMs])
  return [copies > 0, () => setCopies((times) => times + 1)]
}
