import { isRecord } from '../../../shared/is-record.ts'
import type { SwarmRunEvent } from '../../../shared/swarm/run-snapshot.ts'

interface Carry<State, Output> {
  state: State
  /** The log that was folded. `length` is how many of its events were folded, because the list may have grown since. */
  events: readonly unknown[]
  length: number
  output: Output
}

function isContinuation({ events: known, length }: Carry<unknown, unknown>, events: readonly unknown[]) {
  if (events.length < length) return false
  for (let at = length - 1; at >= 0; at--) if (events[at] !== known[at]) return false
  return true
}

/**
 * Returns a function that derives a result from the event log of a run. A run has many thousands of events and is read
 * several times a second. So if a log has only grown, only its new events are processed, and an unchanged log returns
 * the same result. A log is recognized by its event objects, so callers must keep these when they read the log again.
 * Callers may also keep a result, so it must not contain anything that `absorb` modifies.
 */
export function createLogFold<State, Output>(fold: {
  start: () => State
  absorb: (state: State, event: SwarmRunEvent, at: number) => void
  outputOf: (state: State) => Output
}): (events: readonly SwarmRunEvent[]) => Output {
  const carries = new WeakMap<object, Carry<State, Output>>()
  return (events) => {
    const first = events.find(isRecord)
    const known = first && carries.get(first)
    const hasGrown = known && isContinuation(known, events)
    if (hasGrown && known.length === events.length) return known.output
    const state = hasGrown ? known.state : fold.start()
    for (let at = hasGrown ? known.length : 0; at < events.length; at++) {
      const event = events[at]
      if (isRecord(event)) fold.absorb(state, event, at)
    }
    const output = fold.outputOf(state)
    if (first) carries.set(first, { state, events, length: events.length, output })
    return output
  }
}
