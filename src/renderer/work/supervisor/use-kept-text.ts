import { createTypedStore } from '../../foundation/navigation/unsaved-work.ts'
import { useStore } from '../../stores/use-store.ts'

const typed = createTypedStore<string>()

/** What the person types somewhere. It is still there when they come back from another page. */
export function useKeptText(place: string) {
  const text = useStore(typed, (texts) => texts.get(place)) ?? ''
  return {
    text,
    setText: (next: string) => typed.put(place, next || undefined),
    /** After it was sent: what has been typed since then stays. */
    clear: (sent: string) => {
      if (typed.at(place) === sent) typed.put(place, undefined)
    },
  }
}
