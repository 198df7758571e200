import { createBegun } from '../../foundation/begun/begun.ts'
import { createMapStore } from '../../stores/map-store.ts'

export interface CardNotice {
  tone: 'accent' | 'ok' | 'err'
  text: string
  detail?: string | null
  /** The identity of a way; the notice goes when that way has started. */
  follows?: string
  /** Its words would mislead under any other model. */
  onlyFor?: string
  /** It names its model, and stays when the card turns to another. */
  isForAll?: boolean
}

interface Doing {
  action: 'run' | 'stop' | 'measure' | 'save'
  /** The way's identity. */
  way: string
  /** How far it is, in a sentence. */
  step?: string
}

/** Why an operation has failed, in a sentence for the person. */
export class Refusal extends Error {
  readonly more: Pick<CardNotice, 'detail' | 'isForAll'>
  constructor(text: string, more: Refusal['more'] = {}) {
    super(text)
    this.more = more
  }
}

/** What is done to the ways of this Mac. One thing at a time, whatever model the card shows. */
export const wayWork = createBegun<CardNotice | undefined, Doing>()
export const THIS_MAC = 'this Mac'

export interface SavedWay {
  id: string
  name: string
  /** It was a node before. */
  already: boolean
  startsNewChats?: boolean
}

/** By `saveKey`. */
export const waySaves = createBegun<SavedWay>()

/** The ways that were started from a card and are no nodes yet, by their identity. */
export const startedHere = createMapStore<true>()

/** By the identity of the way that starts when a copy has landed, and about that copy's `copyJobKey`. */
export const startsAfterCopy = createBegun<void, string>()

/** Begins the step in the moment in which nothing else is done to the ways. */
export function whenFree<T>(step: () => Promise<T>): Promise<T> {
  if (!wayWork.isRunning(THIS_MAC)) return step()
  return new Promise((resolve) => {
    const stop = wayWork.subscribe(() => {
      if (wayWork.isRunning(THIS_MAC)) return
      stop()
      resolve(step())
    })
  })
}
