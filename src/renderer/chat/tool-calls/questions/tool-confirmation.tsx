import type { ActionRequiredContent, ToolConfirmation as Confirmation } from '../../../engine/chat/chat-message.ts'
import { radii } from '../../../foundation/look/class-maps.ts'
import { cn } from '../../../foundation/look/cn.ts'
import { ToolQuestion } from './tool-question.tsx'

interface ToolConfirmationProps {
  sessionId: string
  actionRequiredContent: ActionRequiredContent<Confirmation>
}

/** A question about a tool call that the conversation does not show. */
export const ToolConfirmation = ({ sessionId, actionRequiredContent: { data } }: ToolConfirmationProps) => (
  <div
    data-testid="tool-confirmation"
    className={cn('overflow-clip border border-qv-warn-solid bg-qv-surface', radii.card)}
  >
    <ToolQuestion sessionId={sessionId} confirmation={data} details={data.arguments} />
  </div>
)
