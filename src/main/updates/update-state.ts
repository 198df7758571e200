import type { UpdateState } from '../../shared/channels.ts'

let state: UpdateState | null = null

/** What the last answer of the update feed said; null before the first one. */
export const updateState = (): UpdateState | null => state

export const setUpdateState = (next: UpdateState): void => {
  state = next
}

export const isUpdateAvailable = (): boolean => state?.updateAvailable === true
