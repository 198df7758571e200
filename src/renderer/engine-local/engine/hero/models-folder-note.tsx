import { useIntl } from 'react-intl'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import type { FoldersRead } from '../../../serving/macs/mac-facts.ts'
import { modelsFolderNote } from './models-folder-texts.ts'

/** Stands below a picker of models, and says why some of them may be missing. */
export function ModelsFolderNote({ folders }: { folders: FoldersRead }) {
  const note = modelsFolderNote(useIntl(), folders)
  return (
    note && (
      <p role="status" data-testid="mlx-models-folder-note" className={cn('wrap-anywhere', typeScale.meta)}>
        {note}
      </p>
    )
  )
}
