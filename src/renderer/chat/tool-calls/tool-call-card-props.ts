import type {
  ToolCallNotification,
  ToolConfirmation,
  ToolRequestContent,
  ToolResponseContent,
} from '../../engine/chat/chat-message.ts'
import type { Append } from '../controller/chat-scope.ts'

/** A tool call with all that the rest of the conversation says about it. Each part is replaced only when it changes. */
export interface ToolCallCardProps {
  sessionId: string
  toolRequest: ToolRequestContent
  toolResponse?: ToolResponseContent
  /** What the tool has told while it ran; undefined when nothing. */
  notifications?: readonly ToolCallNotification[]
  isStreamingMessage: boolean
  isCancelledMessage: boolean
  /** The engine waits for the person's word. */
  isPendingApproval: boolean
  /** What it asked, also after it has got its answer. */
  confirmationContent?: Omit<ToolConfirmation, 'actionType'>
  append: Append
}
