import { useEffect, useRef } from 'react'
import { type ReadKey, readAgain, textOfKey } from './reads.ts'

/**
 * Reads again what begins with this key when the reason changes. For what is no part of the question, but tells that the
 * answer may be another one.
 */
export function useReadAgainWhen(reason: string, ...key: ReadKey) {
  const keyText = textOfKey(key)
  const seen = useRef(reason)
  useEffect(() => {
    if (seen.current !== reason) void readAgain(...(JSON.parse(keyText) as ReadKey))
    seen.current = reason
  }, [reason, keyText])
}
