import { useStore } from '../../stores/use-store.ts'
import type { DraftStore } from './unsaved-work.ts'

/** Returns text from a draft store, which keeps the text while the user is on another page. */
export function useDraftText(drafts: DraftStore<string>, key: string) {
  return {
    text: useStore(drafts, (texts) => texts.get(key) ?? ''),
    type: (next: string) => drafts.put(key, next || undefined),
    /** Call this after sending the text. Keeps anything that was typed since then. */
    forget: (sent: string) => {
      if (drafts.at(key) === sent) drafts.put(key, undefined)
    },
  }
}
