import type { SplitConfig } from '../../../shared/protocol/mlx-engine/split.ts'
import { createStore } from '../../stores/create-store.ts'

type SplitEditSlot = 'section' | 'setup'

/** What the split's two editors hold unsaved. A split is not started past it. */
const splitEditRegistry = createStore<Record<SplitEditSlot, SplitConfig | null>>({ section: null, setup: null })

/** Null when the editor closes or holds no change. */
export function recordSplitEdit(config: SplitConfig | null, slot: SplitEditSlot = 'section') {
  const edits = splitEditRegistry.get()
  if (edits[slot] !== config) splitEditRegistry.set({ ...edits, [slot]: config })
}

export const pendingSplitEdit = () => splitEditRegistry.get().setup ?? splitEditRegistry.get().section
