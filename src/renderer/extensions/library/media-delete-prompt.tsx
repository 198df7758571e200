import { useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import { ConfirmationModal } from '../../foundation/kit/confirmation-modal.tsx'
import { toastError } from '../../foundation/toast/toast.ts'
import { withTimeoutMessage } from '../../stores/with-timeout-message.ts'
import { baseName } from './base-name.ts'
import type { MediaMessages } from './media-messages.ts'

interface MediaDeletePromptProps {
  messages: MediaMessages
  item: { id: string; path?: string; outPath?: string }
  remove: () => Promise<void>
  onDeleted: () => void
  onKeep: () => void
}

/** Asks before an image or a voice take is deleted. Stays open if deleting fails. */
export function MediaDeletePrompt({ messages, item, remove, onDeleted, onKeep }: MediaDeletePromptProps) {
  const { formatMessage } = useIntl()
  const file = item.path ? baseName(item.path) : item.id
  const message = item.outPath
    ? formatMessage(messages.deleteMessageKeepsCopy, { file, savedTo: item.outPath })
    : formatMessage(messages.deleteMessage, { file })
  const [isDeleting, setDeleting] = useState(false)
  async function confirm() {
    setDeleting(true)
    try {
      await withTimeoutMessage(remove())
      onDeleted()
    } catch (reason) {
      toastError(formatMessage(messages.deleteFailed), errorText(reason))
    }
    setDeleting(false)
  }
  return (
    <ConfirmationModal
      isOpen
      title={formatMessage(messages.deleteTitle)}
      message={<span className="wrap-anywhere">{message}</span>}
      confirmLabel={formatMessage(messages.delete)}
      confirmVariant="destructive"
      cancelLabel={formatMessage(messages.keep)}
      isSubmitting={isDeleting}
      onConfirm={confirm}
      onCancel={() => isDeleting || onKeep()}
    />
  )
}
