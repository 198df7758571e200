import { type FormEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { renameSession } from '../../engine-client/sessions/session-calls.ts'
import { sessionDisplayName } from '../../engine-client/sessions/session-name.ts'
import type { SessionRecord } from '../../engine-client/sessions/session-record.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { DialogContent, DialogFooter, DialogTitle } from '../../foundation/kit/dialog.tsx'
import { FormDialog } from '../../foundation/kit/form-dialog.tsx'
import { useFocusRestore } from '../../foundation/kit/use-focus-restore.ts'
import { inputClass } from '../../foundation/look/field-classes.ts'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import type { ChatController } from '../controller/chat-controller.ts'
import { sessionActionsMessages as messages } from './messages.ts'

const LONGEST_NAME = 200

export function RenameDialog({
  session,
  onSessionChange,
  onClose,
}: {
  session: SessionRecord
  onSessionChange: ChatController['updateSession']
  onClose: () => void
}) {
  const { formatMessage } = useIntl()
  const [text, setText] = useState(() => sessionDisplayName(session))
  const [isSaving, setSaving] = useState(false)
  const keepFocus = useFocusRestore(isSaving)

  const save = async (event: FormEvent) => {
    event.preventDefault()
    const name = text.trim()
    if (!name || isSaving) return
    if (name === session.name) return onClose()
    keepFocus()
    setSaving(true)
    try {
      await renameSession(session.id, name)
      onSessionChange((now) => ({ ...now, name, user_set_name: true }))
      onClose()
      toastSuccess(formatMessage(messages.renamed))
    } catch (error) {
      setSaving(false)
      toastError(formatMessage(messages.renameFailed, { error: errorText(error, 'Unknown error') }))
    }
  }

  return (
    <FormDialog
      onClose={() => isSaving || onClose()}
      isChanged={() => !isSaving && text !== sessionDisplayName(session)}
    >
      <DialogContent aria-describedby={undefined} className="max-w-[420px]">
        <form onSubmit={save} className="contents">
          <DialogTitle>{formatMessage(messages.renameTitle)}</DialogTitle>
          <input
            type="text"
            value={text}
            maxLength={LONGEST_NAME}
            disabled={isSaving}
            placeholder={formatMessage(messages.renamePlaceholder)}
            aria-label={formatMessage(messages.renamePlaceholder)}
            onFocus={(event) => event.target.select()}
            onChange={(event) => setText(event.target.value)}
            className={inputClass}
          />
          <DialogFooter>
            <Button disabled={isSaving} onClick={onClose}>
              {formatMessage(messages.cancel)}
            </Button>
            <Button type="submit" variant="primary" disabled={isSaving || !text.trim()}>
              {formatMessage(isSaving ? messages.saving : messages.save)}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </FormDialog>
  )
}
