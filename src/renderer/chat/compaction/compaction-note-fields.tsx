import { useEffect, useId, useRef } from 'react'
import { useIntl } from 'react-intl'
import { Checkbox } from '../../foundation/kit/checkbox.tsx'
import { cn } from '../../foundation/look/cn.ts'
import { fieldLabelClass, textareaClass } from '../../foundation/look/field-classes.ts'
import { compactionMessages as messages } from './messages.ts'

/** The fields for what the next compaction has to keep, and for whether this also applies to later ones. */
export function CompactionNoteFields({
  note,
  standing,
  onNote,
  onStanding,
  rows = 3,
  autoFocus = false,
  testIdPrefix,
}: {
  note: string
  standing: boolean
  onNote: (note: string) => void
  onStanding: (standing: boolean) => void
  rows?: number
  autoFocus?: boolean
  testIdPrefix: string
}) {
  const { formatMessage } = useIntl()
  const id = useId()
  const field = useRef<HTMLTextAreaElement>(null)

  useEffect(() => {
    if (autoFocus) field.current?.focus()
  }, [autoFocus])

  return (
    <div className="flex flex-col gap-2">
      <label htmlFor={id} className={fieldLabelClass}>
        {formatMessage(messages.noteLabel)}
      </label>
      <textarea
        ref={field}
        id={id}
        rows={rows}
        value={note}
        placeholder={formatMessage(messages.notePlaceholder)}
        onChange={(event) => onNote(event.target.value)}
        data-testid={`${testIdPrefix}-note`}
        className={cn(textareaClass, 'min-h-0')}
      />
      <Checkbox
        checked={standing}
        onChange={onStanding}
        label={formatMessage(messages.standing)}
        testId={`${testIdPrefix}-standing`}
      />
    </div>
  )
}
