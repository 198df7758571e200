import type { PhaseTodoItem, PhaseTodoState } from '../../phase-records.ts'
import { joined } from '../../texts/joined.ts'

/** A row of a stage. Its detail is left out when it says nothing. */
export const row = (
  id: string,
  label: string,
  state: PhaseTodoState,
  detail?: string,
  more?: Partial<PhaseTodoItem>,
): PhaseTodoItem => ({
  id,
  sort: 'other',
  label,
  state,
  advisory: state === 'advisory',
  ...(detail && { detail }),
  ...more,
})

/** What there is to say, in one line. */
export const said = (...parts: Parameters<typeof joined>[1][]) => joined(' · ', ...parts)

/** A counted thing, unless there is none. */
export const some = (count: number, words: (count: number) => string) => count > 0 && words(count)
