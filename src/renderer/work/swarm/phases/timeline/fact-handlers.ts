import type { EventFields } from '../../event-fields.ts'

/** What the events of one subject add to its facts, by their kind. */
export type FactHandlers<Facts> = Record<string, (facts: Facts, event: EventFields) => void>

/** Counts by name, in the order in which each was first counted. */
export type Tally = Map<string, number>

export const addTo = (tally: Tally, name: string, more = 1) => {
  tally.set(name, (tally.get(name) ?? 0) + more)
}

export const totalOf = (tally: Tally) => [...tally.values()].reduce((sum, count) => sum + count, 0)
