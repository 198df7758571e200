import { readStoredText, writeStoredText } from '../../stores/page-storage.ts'

const storageKey = (sessionId: string) => `startedHere.${sessionId}`

/** Whether the session was started on this computer, and not by somebody else who uses the same engine. */
export const wasStartedOnThisComputer = (sessionId: string) => readStoredText(storageKey(sessionId)) !== null

export const markStartedOnThisComputer = (sessionId: string) => writeStoredText(storageKey(sessionId), '')
