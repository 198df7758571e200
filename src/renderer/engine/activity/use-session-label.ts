import { useSyncExternalStore } from 'react'
import { type SessionLabel, sessionLabels } from './session-labels.ts'

export const useSessionLabelEntry = (sessionId: string): SessionLabel | undefined =>
  useSyncExternalStore(sessionLabels.subscribe, () => sessionLabels.entryOf(sessionId))

/** Changes whenever any label does. */
export const useSessionLabelsVersion = (): number =>
  useSyncExternalStore(sessionLabels.subscribe, sessionLabels.version)
