import type { ActionRequiredContent, Elicitation } from '../../engine/chat/chat-message.ts'
import { Card } from '../../foundation/kit/card.tsx'
import type { ChatController } from '../controller/chat-controller.ts'

interface ElicitationCardProps {
  /** The form was cancelled. */
  isCancelledMessage: boolean
  /** It has been sent. */
  isClicked: boolean
  actionRequiredContent: ActionRequiredContent<Elicitation>
  onSubmit: ChatController['submitElicitationResponse']
}

/** A form that an extension has the person fill in. */
export const ElicitationCard = ({ actionRequiredContent }: ElicitationCardProps) => (
  <Card>{actionRequiredContent.data.message}</Card>
)
