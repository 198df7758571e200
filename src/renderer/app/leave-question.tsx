import { useIntl } from 'react-intl'
import { ConfirmationModal } from '../foundation/kit/confirmation-modal.tsx'
import { discardRequest } from '../foundation/kit/discard-request.ts'

export default function LeaveQuestion({ onAnswer }: { onAnswer: (mayLeave: boolean) => void }) {
  const request = discardRequest(useIntl())
  return <ConfirmationModal isOpen {...request} onConfirm={() => onAnswer(true)} onCancel={() => onAnswer(false)} />
}
