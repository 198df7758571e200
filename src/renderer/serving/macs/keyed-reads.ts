import { type AnswerOrder, createAnswerOrder } from '../../stores/answer-order.ts'
import { boundedRead, pollReadLimit } from '../../stores/polled-store.ts'

export type ReadOutcome<T> = { ok: true; value: T } | { ok: false; error: unknown }

/** Reads of one kind, for several Macs or models: each ends in time, and none replaces a newer one of its key. */
export function createKeyedReads(what: string, intervalMs: number) {
  const byKey = new Map<string, { order: AnswerOrder; running: number }>()
  const stateOf = (key: string) => {
    if (!byKey.has(key)) byKey.set(key, { order: createAnswerOrder(), running: 0 })
    return byKey.get(key)!
  }
  return {
    /** A poll skips its tick for such a key. */
    isRunning: (key: string) => stateOf(key).running > 0,
    /** What is on its way is no news any more. */
    overtake: (key: string) => stateOf(key).order.overtake(),
    /** Null when something newer is known by then. */
    async read<T>(key: string, ask: () => Promise<T>): Promise<ReadOutcome<T> | null> {
      const state = stateOf(key)
      const isNews = state.order.ask()
      state.running++
      const outcome = await boundedRead(ask(), what, pollReadLimit(intervalMs)).then(
        (value): ReadOutcome<T> => ({ ok: true, value }),
        (error): ReadOutcome<T> => ({ ok: false, error }),
      )
      state.running--
      return isNews() ? outcome : null
    },
  }
}
