import { useCallback } from 'react'
import { createTypedStore } from '../../foundation/navigation/unsaved-work.ts'
import { useStore } from '../../stores/use-store.ts'

const typed = createTypedStore<string>()

/**
 * What the person has typed for a desk and not sent yet. It is still there when they come back to the page. Once a text
 * was sent, it is forgotten, unless they have typed on meanwhile.
 */
export function useTypedText(key: string) {
  const text = useStore(typed, (texts) => texts.get(key) ?? '')
  const type = useCallback((next: string) => typed.put(key, next || undefined), [key])
  const forget = useCallback((sent: string) => typed.at(key) === sent && typed.put(key, undefined), [key])
  return { text, type, forget }
}
