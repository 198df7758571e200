import { useCallback } from 'react'
import { createMapStore } from '../../stores/map-store.ts'
import { useStore } from '../../stores/use-store.ts'

const typed = createMapStore<string>()

/** What the person has typed for a desk and not sent yet. It is still there when they come back to the page. */
export function useTypedText(key: string): [text: string, type: (text: string) => void] {
  const text = useStore(typed, (texts) => texts.get(key) ?? '')
  return [text, useCallback((next: string) => typed.put(key, next || undefined), [key])]
}
