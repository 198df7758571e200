import type { FormEvent } from 'react'
import { Button } from '../../../foundation/kit/button.tsx'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../../foundation/kit/dialog.tsx'
import { Input } from '../../../foundation/kit/input.tsx'
import { Spinner } from '../../../foundation/kit/spinner.tsx'
import { StatusRow } from '../../../foundation/kit/status-row.tsx'

interface FormProps {
  typed: string
  onType: (typed: string) => void
  isSaving: boolean
  error: string | null
  onSave: (path: string) => unknown
  onClose: () => void
}

function FolderForm({ typed, onType, isSaving, error, onSave, onClose }: FormProps) {
  const path = typed.trim()
  function submit(event: FormEvent) {
    event.preventDefault()
    onSave(path)
  }
  return (
    <form onSubmit={submit} className="flex min-w-0 flex-col gap-4">
      <Input
        aria-label="Models folder path"
        placeholder="/path/to/mlx-models"
        autoComplete="off"
        spellCheck={false}
        className="font-mono text-qv-mono"
        value={typed}
        onChange={(event) => onType(event.target.value)}
      />
      {error && <StatusRow tone="err" label="Save failed" text={error} />}
      <DialogFooter>
        <Button disabled={isSaving} onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" variant="primary" icon={isSaving && <Spinner />} disabled={isSaving || !path}>
          Save
        </Button>
      </DialogFooter>
    </form>
  )
}

export const ModelsFolderDialog = ({ isOpen, ...form }: FormProps & { isOpen: boolean }) => (
  <Dialog open={isOpen} onOpenChange={(open) => !open && form.onClose()}>
    <DialogContent>
      <DialogHeader>
        <DialogTitle>Models folder</DialogTitle>
        <DialogDescription>
          One directory for everything: Hugging Face downloads land here and mounts read from here.
        </DialogDescription>
      </DialogHeader>
      <FolderForm {...form} />
    </DialogContent>
  </Dialog>
)
