import type { RunAnswers } from '../../../../shared/channels.ts'
import { createTypedStore } from '../../../foundation/navigation/unsaved-work.ts'
import { createMapStore } from '../../../stores/map-store.ts'

/*
 * What a person has typed for a run and not sent. It belongs to the run, not to the fields that show it: these come and
 * go with the chat and with what the run does.
 */

/** By the run's folder. */
export const unsentNotes = createTypedStore<string>({
  isThere: async (dir) => (await window.desktopBridge.readSwarmRun(dir))?.heartbeatExited === false,
})

/** By the run's folder and its questions: another run asks others. */
export const unsentAnswers = createTypedStore<RunAnswers>({
  async isThere(key) {
    const [dir] = JSON.parse(key)
    const clarify = (await window.desktopBridge.readSwarmRun(dir))?.clarify
    return clarify?.pending === true && JSON.stringify([dir, clarify.questions]) === key
  },
})

/* And what has been sent, by the run or the time at which it asked: until it is picked up, nothing else says so. */

export interface SentNote {
  text: string
  /** Milliseconds */
  at: number
}

export const sentNotes = createMapStore<readonly SentNote[]>()
export const sentAnswers = createMapStore<true>()
