import type { ActionRequiredContent, ToolConfirmation as Confirmation } from '../../engine/chat/chat-message.ts'
import { Card } from '../../foundation/kit/card.tsx'

interface ToolConfirmationProps {
  sessionId: string
  /** It has been answered. */
  isClicked: boolean
  actionRequiredContent: ActionRequiredContent<Confirmation>
}

/** A question about a tool call that the conversation does not show. */
export const ToolConfirmation = ({ actionRequiredContent }: ToolConfirmationProps) => (
  <Card>{actionRequiredContent.data.prompt ?? actionRequiredContent.data.toolName}</Card>
)
