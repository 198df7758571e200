import { useStore } from '../../stores/use-store.ts'
import type { TypedStore } from './unsaved-work.ts'

/** One text of a typed store. It is still there when the person comes back to the page. */
export function useTypedText(typed: TypedStore<string>, key: string) {
  return {
    text: useStore(typed, (texts) => texts.get(key) ?? ''),
    type: (next: string) => typed.put(key, next || undefined),
    /** After it was sent: what has been typed since then stays. */
    forget: (sent: string) => {
      if (typed.at(key) === sent) typed.put(key, undefined)
    },
  }
}
