import { useStore } from '../../stores/use-store.ts'
import type { TypedStore } from './unsaved-work.ts'

/** Returns text from a typed store, which keeps it while the user is on another page. */
export function useTypedText(typed: TypedStore<string>, key: string) {
  return {
    text: useStore(typed, (texts) => texts.get(key) ?? ''),
    type: (next: string) => typed.put(key, next || undefined),
    /** Call this after sending the text. Keeps anything that was typed since then. */
    forget: (sent: string) => {
      if (typed.at(key) === sent) typed.put(key, undefined)
    },
  }
}
