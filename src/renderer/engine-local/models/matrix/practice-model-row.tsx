import { useIntl } from 'react-intl'
import { typeScale } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { practiceMessages as messages } from '../../../foundation/tours/messages.ts'
import { PracticeChip } from '../../../foundation/tours/practice-chip.tsx'
import { practiceMlxModelId, usePracticeHighlights } from '../../../foundation/tours/practice-highlights.ts'

/** An example row that shows where models will appear, while the first tour talks about them. */
export function PracticeModelRow() {
  const { formatMessage } = useIntl()
  if (!usePracticeHighlights().mlxModel) return null
  return (
    <div
      data-tour="practice-mlx-model"
      data-testid="practice-mlx-model"
      className="flex flex-col gap-1 border-t border-qv-border px-4 py-2.5"
    >
      <div className="flex min-h-7 flex-wrap items-center gap-x-2 gap-y-1">
        <span className={cn('min-w-0 wrap-anywhere', typeScale.mono)}>{practiceMlxModelId}</span>
        <PracticeChip />
      </div>
      <p className={typeScale.meta}>{formatMessage(messages.practiceModelNote)}</p>
    </div>
  )
}
