import { createStore } from '../../stores/create-store.ts'
import { createMapStore } from '../../stores/map-store.ts'

export interface CardNotice {
  tone: 'accent' | 'ok' | 'err'
  text: string
  detail?: string | null
  /** The identity of a way; the notice goes when that way has started. */
  follows?: string
  /** Its words would mislead under any other model. */
  onlyFor?: string
}

export interface BusyMarker {
  action: 'run' | 'stop' | 'measure'
  /** The way's identity. */
  way: string
}

export type SaveState =
  | { kind: 'saving' }
  | { kind: 'saved'; id: string; name: string; already: boolean; startsNewChats?: boolean }
  | { kind: 'refused'; text: string }

export type CardWork = ReturnType<typeof createCardWork>

/** What the card's operations are doing, and what came of them. */
export function createCardWork() {
  const busy = createStore<BusyMarker | null>(null)
  return {
    busy,
    notice: createStore<CardNotice | null>(null),
    /** By a way's identity. */
    startedHere: createMapStore<true>(),
    /** By `saveKey`. */
    saveStates: createMapStore<SaveState>(),
    /** By `copyJobKey`: the identity of the way that starts when that copy lands. */
    startsAfterCopy: createMapStore<string>(),

    /** Holds the marker during `operation`, or does nothing while another holds it. */
    async whileBusy(marker: BusyMarker, operation: () => Promise<void>) {
      if (busy.get()) return
      busy.set(marker)
      try {
        await operation()
      } finally {
        busy.set(null)
      }
    },

    whenFree(step: () => void) {
      if (!busy.get()) return step()
      const stop = busy.subscribe(() => {
        if (busy.get()) return
        stop()
        step()
      })
    },
  }
}
