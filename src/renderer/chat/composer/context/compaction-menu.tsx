import type { FocusEvent } from 'react'
import { useIntl } from 'react-intl'
import { fireAppEvent } from '../../../engine/app-event.ts'
import { Button } from '../../../foundation/kit/button.tsx'
import { ErrorLine } from '../../../foundation/kit/error-line.tsx'
import { toneText } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { useUnsavedWork } from '../../../foundation/navigation/unsaved-work.ts'
import { openContextRail } from '../../compaction/compaction-calls.ts'
import { CompactionNoteFields } from '../../compaction/compaction-note-fields.tsx'
import { compactionMessages as messages } from '../../compaction/messages.ts'
import { useCompactionNote } from '../../compaction/use-compaction-note.ts'
import { useChatScope } from '../../controller/chat-scope.ts'

/** Compacts the chat, after the person has said what to keep. */
export function CompactionMenu({
  note,
  setNote,
  compact,
}: {
  /** What has been typed and is not stored yet. */
  note: string | undefined
  setNote: (note: string | undefined) => void
  compact?: () => void
}) {
  const { formatMessage } = useIntl()
  const { sessionId } = useChatScope()
  const { state, save, saveError } = useCompactionNote(sessionId)
  const saved = state.kind === 'ready' ? state.steer : undefined
  const shown = note ?? saved?.note ?? ''
  const readError = state.kind === 'ready' ? state.readError : undefined

  /** Whether nothing is left to store. */
  const flush = async () => {
    if (note !== undefined && note !== saved?.note && !(await save({ note, followAsWritten: false }))) return false
    setNote(undefined)
    return true
  }
  useUnsavedWork(() => note !== undefined, { save: flush })

  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget)) void flush()
  }

  return (
    <div data-testid="compaction-menu" className="flex flex-col gap-2.5 p-3">
      {state.kind === 'unreadable' ? (
        <p data-testid="compaction-menu-unreadable" className={cn('text-qv-meta', toneText.err)}>
          {formatMessage(messages.noteReadFailed, { error: state.error })}
        </p>
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: it hears when its fields are left
        <div onBlur={leave}>
          <CompactionNoteFields
            note={shown}
            standing={saved?.standing ?? false}
            onNote={setNote}
            onStanding={(standing) => void save({ note: shown, standing })}
            testIdPrefix="compaction-menu"
          />
        </div>
      )}
      {readError !== undefined && (
        <p className={cn('text-qv-meta', toneText.warn)}>
          {formatMessage(messages.noteReadFailed, { error: readError })}
        </p>
      )}
      {saveError !== undefined && (
        <ErrorLine data-testid="compaction-menu-save-error">
          {formatMessage(messages.noteSaveFailed, { error: saveError })}
        </ErrorLine>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          size="sm"
          variant="primary"
          data-testid="compaction-menu-compact"
          disabled={!compact}
          onClick={async () => {
            if (await flush()) compact?.()
          }}
        >
          {formatMessage(messages.compactNow)}
        </Button>
        <Button
          size="sm"
          data-testid="compaction-menu-see-kept"
          onClick={async () => {
            await flush()
            fireAppEvent('hide-alert-popover')
            openContextRail(sessionId)
          }}
        >
          {formatMessage(messages.seeWhatItKeeps)}
        </Button>
      </div>
    </div>
  )
}
