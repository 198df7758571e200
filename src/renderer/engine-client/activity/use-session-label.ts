import { useSyncExternalStore } from 'react'
import { type SessionLabel, sessionLabels } from './session-labels.ts'

export const useSessionLabelEntry = (sessionId: string): SessionLabel | undefined =>
  useSyncExternalStore(sessionLabels.subscribe, () => sessionLabels.entryOf(sessionId))

/** Returns a number that changes whenever any session's label changes. */
export const useSessionLabelsVersion = (): number =>
  useSyncExternalStore(sessionLabels.subscribe, sessionLabels.version)
