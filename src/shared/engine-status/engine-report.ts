import { isAmong, isShaped, isText, orAbsent } from '../checks.ts'

const STATES = ['stopped', 'mounting', 'running', 'failed'] as const

/** What a page tells the main process after it has read this Mac's engine. A member without a text is left out. */
export interface EngineReport {
  state: (typeof STATES)[number]
  baseUrl?: string
  modelId?: string
  servedModelId?: string
  lastError?: string
  /** The port that a listener left from an earlier start still holds. */
  leftoverBaseUrl?: string
}

export const isEngineReport = isShaped<EngineReport>({
  state: isAmong(STATES),
  baseUrl: orAbsent(isText),
  modelId: orAbsent(isText),
  servedModelId: orAbsent(isText),
  lastError: orAbsent(isText),
  leftoverBaseUrl: orAbsent(isText),
})
