import type { SplitConfig, SplitDiscovery } from '../../../shared/protocol/mlx-engine/split.ts'
import { createTypedStore } from '../../foundation/navigation/unsaved-work.ts'
import { createStore, type Store } from '../../stores/create-store.ts'

/** One set-up, from its opening to its end. */
export const createSetupDraft = (initialPeer: string) => ({
  /** The host that the next detection uses. */
  peer: createStore(initialPeer),
  sshAlias: createStore(''),
  discovery: createStore<SplitDiscovery | null>(null),
  working: createStore<SplitConfig | null>(null),
})

const EDIT = 'split'

function createSplitEdit(): Store<SplitConfig | null> {
  const typed = createTypedStore<SplitConfig>()
  return {
    get: () => typed.at(EDIT) ?? null,
    set: (config) => typed.put(EDIT, config ?? undefined),
    subscribe: typed.subscribe,
  }
}

export const createSplitDrafts = () => ({
  edit: createSplitEdit(),
  setup: createStore<SetupDraft | null>(null),
})

/** What is unsaved in the split's panel, also while the person is elsewhere. */
export const splitDrafts = createSplitDrafts()

export type SetupDraft = ReturnType<typeof createSetupDraft>
export type SplitDrafts = ReturnType<typeof createSplitDrafts>
