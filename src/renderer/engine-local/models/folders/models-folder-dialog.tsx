import type { FormEvent, ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { Button } from '../../../foundation/kit/button.tsx'
import {
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../../foundation/kit/dialog.tsx'
import { FormDialog } from '../../../foundation/kit/form-dialog.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { Spinner } from '../../../foundation/kit/spinner.tsx'
import { StatusRow } from '../../../foundation/kit/status-row.tsx'
import { folderMessages as messages } from './messages.ts'

interface FormProps {
  typed: string
  onType: (typed: string) => void
  isSaving: boolean
  notice: ReactNode
  error: string | null
  onSave: (path: string) => unknown
  onClose: () => void
}

function FolderForm({ typed, onType, isSaving, notice, error, onSave, onClose }: FormProps) {
  const { formatMessage } = useIntl()
  const path = typed.trim()
  function submit(event: FormEvent) {
    event.preventDefault()
    onSave(path)
  }
  return (
    <form onSubmit={submit} className="flex min-w-0 flex-col gap-4">
      <Input
        aria-label={formatMessage(messages.folderPath)}
        placeholder="/path/to/mlx-models"
        autoComplete="off"
        spellCheck={false}
        className="font-mono text-qv-mono"
        value={typed}
        onChange={(event) => onType(event.target.value)}
      />
      {notice}
      {error && <StatusRow tone="err" label={formatMessage(messages.folderSaveFailed)} text={error} />}
      <DialogFooter>
        <Button disabled={isSaving} onClick={onClose}>
          {formatMessage(messages.folderCancel)}
        </Button>
        <Button type="submit" variant="primary" icon={isSaving && <Spinner />} disabled={isSaving || !path}>
          {formatMessage(messages.folderSave)}
        </Button>
      </DialogFooter>
    </form>
  )
}

export function ModelsFolderDialog({
  isOpen,
  isChanged,
  ...form
}: FormProps & { isOpen: boolean; isChanged: () => boolean }) {
  const { formatMessage } = useIntl()
  return (
    <FormDialog open={isOpen} onClose={form.onClose} isChanged={isChanged}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{formatMessage(messages.folderTitle)}</DialogTitle>
          <DialogDescription>{formatMessage(messages.folderDescription)}</DialogDescription>
        </DialogHeader>
        <FolderForm {...form} />
      </DialogContent>
    </FormDialog>
  )
}
