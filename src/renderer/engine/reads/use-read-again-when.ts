import { useEffect, useRef } from 'react'
import { readAgain } from './reads.ts'
import type { ReadKeyStart } from './subjects.ts'

/**
 * Reads again what begins with this key when the reason changes. For what is no part of the question, but tells that the
 * answer may be another one.
 */
export function useReadAgainWhen(reason: string, ...key: ReadKeyStart) {
  const keyText = JSON.stringify(key)
  const seen = useRef(reason)
  useEffect(() => {
    if (seen.current !== reason) void readAgain(...(JSON.parse(keyText) as ReadKeyStart))
    seen.current = reason
  }, [reason, keyText])
}
