import { useEffect } from 'react'
import type { SplitConfig } from '../../../shared/protocol/mlx-engine/split.ts'
import { recordSplitEdit } from '../../serving/split/split-edit-registry.ts'

/** Makes an unsaved edit known for as long as its editor is there, so that no split is started past it. */
export function useRecordedEdit(edit: SplitConfig | null, slot: 'section' | 'setup') {
  useEffect(() => {
    recordSplitEdit(edit, slot)
    return () => recordSplitEdit(null, slot)
  }, [edit, slot])
}
