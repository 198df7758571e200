import { useEffect, useRef } from 'react'
import { readAgain } from './reads.ts'
import type { ReadKeyStart } from './subjects.ts'

/**
 * Refreshes all data whose key starts with `key` when `reason` changes. For values that aren't part of the request, but
 * suggest that the result may be different.
 */
export function useReadAgainWhen(reason: string, ...key: ReadKeyStart) {
  const keyText = JSON.stringify(key)
  const seen = useRef(reason)
  useEffect(() => {
    if (seen.current !== reason) void readAgain(...(JSON.parse(keyText) as ReadKeyStart))
    seen.current = reason
  }, [reason, keyText])
}
