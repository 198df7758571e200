import { useSyncExternalStore } from 'react'
import { createStore, patchStore } from '../../stores/create-store.ts'

/** By this address, where nothing answers, the provider is known that the first tour makes up for practice. */
export const PRACTICE_PROVIDER_URL = 'http://127.0.0.1:9/vesk-tour-practice/v1'

/** The model that the list of models shows while the tour speaks of it. It does not exist. */
export const practiceMlxModelId = 'vesk-tour/practice-model'

/** What of the pages' data the running tour has made up. */
interface PracticeHighlights {
  providerIds: readonly string[]
  /** The list of models shows the practice row. */
  mlxModel: boolean
}

const practiceHighlights = createStore<PracticeHighlights>({ providerIds: [], mlxModel: false })

export const setPracticeHighlights = (changed: Partial<PracticeHighlights>) => patchStore(practiceHighlights, changed)

export const usePracticeHighlights = (): PracticeHighlights =>
  useSyncExternalStore(practiceHighlights.subscribe, practiceHighlights.get)

export const isPracticeProvider = ({ providerIds }: PracticeHighlights, providerId: string, url?: string | null) =>
  providerIds.includes(providerId) || url === PRACTICE_PROVIDER_URL
