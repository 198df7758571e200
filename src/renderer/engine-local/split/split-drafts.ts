import type { SplitConfig, SplitDiscovery } from '../../../shared/protocol/mlx-engine/split.ts'
import { createStore } from '../../stores/create-store.ts'
import { createOneAction } from './one-action.ts'

/** One set-up, from its opening to its end. */
export const createSetupDraft = (initialPeer: string) => ({
  /** The host that the next detection uses. */
  peer: createStore(initialPeer),
  sshAlias: createStore(''),
  discovery: createStore<SplitDiscovery | null>(null),
  working: createStore<SplitConfig | null>(null),
  action: createOneAction<'detect' | 'save'>(),
})

/** What is unsaved or under way in the split's panel. The page holds it, so that it outlasts a look at another tab. */
export const createSplitDrafts = () => ({
  edit: createStore<SplitConfig | null>(null),
  setup: createStore<SetupDraft | null>(null),
  action: createOneAction<'preflight' | 'save' | 'room'>(),
})

export type SetupDraft = ReturnType<typeof createSetupDraft>
export type SplitDrafts = ReturnType<typeof createSplitDrafts>
