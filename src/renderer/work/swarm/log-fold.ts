import { isRecord } from '../../../shared/is-record.ts'
import type { SwarmRunEvent } from '../../../shared/swarm/run-snapshot.ts'

interface Carry<State, Answer> {
  state: State
  /** The log that was folded, and how much of it: the list may have grown since. */
  events: readonly unknown[]
  length: number
  answer: Answer
}

function goesOn({ events: known, length }: Carry<unknown, unknown>, events: readonly unknown[]) {
  if (events.length < length) return false
  for (let at = length - 1; at >= 0; at--) if (events[at] !== known[at]) return false
  return true
}

/**
 * Folds a run's event log. A log that has only grown since the last time is folded from there on, and one that has not
 * changed gives the same answer: a run has many thousand events, and is read several times a second. A log is known by
 * its events, so whoever reads it keeps those that it has.
 *
 * An answer that somebody keeps must hold nothing that `absorb` changes.
 */
export function createLogFold<State, Answer>(fold: {
  start: () => State
  absorb: (state: State, event: SwarmRunEvent, at: number) => void
  answerOf: (state: State) => Answer
}): (events: readonly SwarmRunEvent[]) => Answer {
  const carries = new WeakMap<object, Carry<State, Answer>>()
  return (events) => {
    const first = events.find(isRecord)
    const known = first && carries.get(first)
    const hasGrown = known && goesOn(known, events)
    if (hasGrown && known.length === events.length) return known.answer
    const state = hasGrown ? known.state : fold.start()
    for (let at = hasGrown ? known.length : 0; at < events.length; at++) {
      const event = events[at]
      if (isRecord(event)) fold.absorb(state, event, at)
    }
    const answer = fold.answerOf(state)
    if (first) carries.set(first, { state, events, length: events.length, answer })
    return answer
  }
}
