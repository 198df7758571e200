import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { DialogEditors, type UnsavedWork, unsavedWork, useUnsavedWork } from '../navigation/unsaved-work.ts'
import { Dialog } from './dialog.tsx'
import { discardRequest } from './discard-request.ts'
import { useConfirm } from './use-confirm.tsx'

/**
 * The root of a dialog in which something is typed. Escape, a press beside it and its close control ask first, while
 * `useUnsavedWork` says somewhere inside that this would be lost.
 */
export function FormDialog({
  open = true,
  onClose,
  children,
}: {
  open?: boolean
  onClose: () => void
  children: ReactNode
}) {
  const intl = useIntl()
  const { confirm, isOpen: isAsking, dialog } = useConfirm()
  const [editors] = useState(() => new Set<{ current: UnsavedWork }>())
  const isUnsaved = () => open && unsavedWork(editors).length > 0
  useUnsavedWork(isUnsaved, onClose)

  async function dismiss() {
    if (!isAsking && (!isUnsaved() || (await confirm(discardRequest(intl))))) onClose()
  }

  return (
    <Dialog open={open} onOpenChange={(next) => !next && void dismiss()}>
      <DialogEditors value={editors}>{children}</DialogEditors>
      {dialog}
    </Dialog>
  )
}
