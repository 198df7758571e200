import { useEffect, useRef } from 'react'
import { refreshReads } from './reads.ts'
import type { ReadKeyStart } from './subjects.ts'

/**
 * Refreshes all data whose key starts with `key` when `trigger` changes. For values that aren't part of the request,
 * but suggest that the result may be different.
 */
export function useRefreshOnChange(trigger: string, ...key: ReadKeyStart) {
  const keyText = JSON.stringify(key)
  const seen = useRef(trigger)
  useEffect(() => {
    if (seen.current !== trigger) void refreshReads(...(JSON.parse(keyText) as ReadKeyStart))
    seen.current = trigger
  }, [trigger, keyText])
}
