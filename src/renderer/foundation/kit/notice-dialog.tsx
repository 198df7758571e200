import type { ReactNode } from 'react'
import { FormattedMessage } from 'react-intl'
import { MessageDialog } from './confirmation-modal.tsx'
import { noticeDialogMessages } from './messages.ts'
import { VariantButton } from './variant-button.tsx'

export function NoticeDialog({
  isOpen,
  title,
  message,
  detail,
  onClose,
}: {
  isOpen: boolean
  title: ReactNode
  message: ReactNode
  detail?: ReactNode
  onClose: () => void
}) {
  return (
    <MessageDialog isOpen={isOpen} onDismiss={onClose} title={title} message={message} detail={detail}>
      <VariantButton size="sm" onClick={onClose}>
        <FormattedMessage {...noticeDialogMessages.ok} />
      </VariantButton>
    </MessageDialog>
  )
}
