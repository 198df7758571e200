import { useState } from 'react'
import { ConfirmationModal } from '../../foundation/kit/confirmation-modal.tsx'
import { ErrorLine } from '../../foundation/kit/error-line.tsx'
import type { DetailPane } from './use-library-selection.ts'

interface DeletePromptProps {
  pane: DetailPane
  title: string
  message: string
  path?: string
  onDelete: () => Promise<unknown>
}

/**
 * Asks before an item is deleted. If deleting fails, the prompt stays open and shows the error itself, because it
 * covers the error in the pane.
 */
export function DeletePrompt({ pane, title, message, path, onDelete }: DeletePromptProps) {
  const [deletion, setDeletion] = useState<'running' | 'tried'>()
  const error = deletion === 'tried' && pane.error
  return (
    <ConfirmationModal
      isOpen={pane.isDeletePromptOpen}
      title={<span className="wrap-anywhere">{title}</span>}
      message={message}
      detail={
        (path || error) && (
          <div className="flex flex-col gap-2">
            {path && <span className="font-mono">{path}</span>}
            {error && <ErrorLine className="break-normal">{error}</ErrorLine>}
          </div>
        )
      }
      confirmLabel="Delete"
      confirmVariant="destructive"
      cancelLabel="Keep it"
      isSubmitting={deletion === 'running'}
      onCancel={() => {
        pane.setDeletePromptOpen(false)
        if (deletion === 'tried') setDeletion(undefined)
      }}
      onConfirm={async () => {
        setDeletion('running')
        await pane.attempt(onDelete, 'Failed to delete')
        setDeletion('tried')
      }}
    />
  )
}
