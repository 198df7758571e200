import { createTypedStore } from '../../foundation/navigation/unsaved-work.ts'
import { useStore } from '../../stores/use-store.ts'

const titles = createTypedStore<string>((title) => title.trim() !== '')

/** The public title as the person typed it, for one run or series. It is there again when they come back. */
export function useTypedTitle(key: string): [typed: string | undefined, type: (title: string) => void] {
  const typed = useStore(titles, (all) => all.get(key))
  return [typed, (title) => titles.put(key, title)]
}

/** It stands on the board. */
export const forgetTypedTitle = (key: string) => titles.put(key, undefined)

export const LONGEST_TITLE = 80
