import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

const titles = createStore<ReadonlyMap<string, string>>(new Map())

/** The public title as the person typed it, for one run or series. It is there again when they come back. */
export function useTypedTitle(key: string): [typed: string | undefined, type: (title: string) => void] {
  const typed = useStore(titles, (all) => all.get(key))
  return [typed, (title) => titles.set(new Map(titles.get()).set(key, title))]
}

export const LONGEST_TITLE = 80
