import {
  detectLostContact,
  type EngineContact,
  findShutdownKind,
} from '../../../shared/engine-status/engine-contact.ts'
import type { EngineMode } from '../../../shared/engine-status/engine-snapshot.ts'

interface ContactState {
  longestComebackMs: number | null
  comebacks: number
  waitSinceMs: number | null
  saidQuit: boolean
  /**
   * Whether we have given up waiting for this Mac. If it responds again later, that isn't counted in `comebacks`, nor
   * in `longestComebackMs`.
   */
  hasGivenUp: boolean
}

const NOT_WAITING = { waitSinceMs: null, saidQuit: false, hasGivenUp: false }

/** Remembers how long each serving Mac has been silent, and how long it has taken to come back in the past. */
export function createContactTracker(now: () => number, pollMs: number) {
  const contacts = new Map<string, ContactState>()

  function trackContact(peerName: string, mode: EngineMode, texts: (string | null)[]): EngineContact {
    const state: ContactState = contacts.get(peerName) ?? { longestComebackMs: null, comebacks: 0, ...NOT_WAITING }
    contacts.set(peerName, state)
    const time = now()
    if (mode === 'running' && state.waitSinceMs !== null && !state.hasGivenUp) {
      state.longestComebackMs = Math.max(state.longestComebackMs ?? 0, time - state.waitSinceMs)
      state.comebacks += 1
    }
    if (mode === 'running' || mode === 'failed') Object.assign(state, NOT_WAITING)
    if (mode === 'reconnecting' || mode === 'mounting') {
      state.waitSinceMs ??= time
      state.saidQuit ||= texts.some((text) => findShutdownKind(text) === 'quit')
    }
    const { longestComebackMs, comebacks, saidQuit } = state
    const lostSinceMs = mode === 'reconnecting' ? state.waitSinceMs : null
    const lostForMs = lostSinceMs === null ? null : time - lostSinceMs
    const contact = { lostSinceMs, lostForMs, longestComebackMs, comebacks, saidQuit, pollMs }
    if (detectLostContact(contact)) state.hasGivenUp = true
    return contact
  }

  function resetWaits(): void {
    for (const state of contacts.values()) Object.assign(state, NOT_WAITING)
  }

  return { trackContact, resetWaits }
}
