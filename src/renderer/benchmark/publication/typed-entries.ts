import { benchmarkRunKey } from '../../../shared/benchmark/sessions.ts'
import { createTypedStore } from '../../foundation/navigation/unsaved-work.ts'
import { useStore } from '../../stores/use-store.ts'
import type { PriceFieldTexts } from './declared-price-fields.ts'

/** For a run or a series. */
const isThere = async (key: string) =>
  (await window.desktopBridge.benchmarkSessions()).sessions.some(
    (session) => session.seriesId === key || benchmarkRunKey(session) === key,
  )

const titles = createTypedStore<string>({ isUnsaved: (title) => title.trim() !== '', isThere })

/** The public title as the person typed it, for one run or series. It is there again when they come back. */
export function useTypedTitle(key: string): [typed: string | undefined, type: (title: string) => void] {
  const typed = useStore(titles, (all) => all.get(key))
  return [typed, (title) => titles.put(key, title)]
}

/** The prices that a person declares, by `keyOfPrices`. */
export const typedPrices = createTypedStore<PriceFieldTexts>({
  isThere: (key) => isThere(JSON.parse(key)[0]),
  isUnsaved: (fields) => Object.values(fields).some((text) => text.trim() !== ''),
})

/** With other figures of the same run or series, prices begin anew. */
export const keyOfPrices = (key: string, figures: unknown[]) => JSON.stringify([key, ...figures])

/** It stands on the board, or is deleted. */
export function forgetTypedEntries(key: string) {
  titles.put(key, undefined)
  for (const run of typedPrices.get().keys()) if (JSON.parse(run)[0] === key) typedPrices.put(run, undefined)
}

export const LONGEST_TITLE = 80
