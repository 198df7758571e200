import { type FormEvent, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { renameSession } from '../../engine-client/sessions/session-calls.ts'
import type { SessionListItem } from '../../engine-client/sessions/session-record.ts'
import { Button } from '../../foundation/kit/button.tsx'
import { DialogContent, DialogFooter, DialogHeader, DialogTitle } from '../../foundation/kit/dialog.tsx'
import { FormDialog } from '../../foundation/kit/form-dialog.tsx'
import { Input } from '../../foundation/kit/input.tsx'
import { useFocusRestore } from '../../foundation/kit/use-focus-restore.ts'
import { toastError, toastSuccess } from '../../foundation/toast/toast.ts'
import { sessionsMessages as messages } from './messages.ts'

const MAX_NAME_CHARS = 200

export function EditSessionModal({ session, onClose }: { session: SessionListItem; onClose: () => void }) {
  const { formatMessage } = useIntl()
  const [text, setText] = useState(session.name)
  const [isSaving, setSaving] = useState(false)
  const keepFocus = useFocusRestore(isSaving)
  const name = text.trim()

  const save = async (event: FormEvent) => {
    event.preventDefault()
    if (!name || isSaving) return
    if (name === session.name) return onClose()
    keepFocus()
    setSaving(true)
    try {
      await renameSession(session.id, name)
      onClose()
      toastSuccess(formatMessage(messages.toastUpdated))
    } catch (error) {
      console.error('Failed to update session description:', error)
      const reason = errorText(error, 'Unknown error occurred')
      toastError(formatMessage(messages.toastUpdateFailed, { error: reason }))
      setText(session.name)
      setSaving(false)
    }
  }

  return (
    <FormDialog onClose={() => isSaving || onClose()} isChanged={() => !isSaving && text !== session.name}>
      <DialogContent aria-describedby={undefined} className="w-[500px] max-w-[90vw]">
        <form onSubmit={save} className="contents">
          <DialogHeader>
            <DialogTitle>{formatMessage(messages.editTitle)}</DialogTitle>
          </DialogHeader>
          <Input
            id="session-description"
            type="text"
            autoFocus
            maxLength={MAX_NAME_CHARS}
            value={text}
            placeholder={formatMessage(messages.editPlaceholder)}
            aria-label={formatMessage(messages.editTitle)}
            disabled={isSaving}
            onChange={(event) => setText(event.target.value)}
          />
          <DialogFooter>
            <Button disabled={isSaving} onClick={onClose}>
              {formatMessage(messages.cancel)}
            </Button>
            <Button type="submit" variant="primary" disabled={isSaving || !name}>
              {formatMessage(isSaving ? messages.saving : messages.save)}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </FormDialog>
  )
}
