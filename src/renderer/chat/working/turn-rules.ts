import type { ChatMessage, MessageContent, Messages } from '../../engine/chat/chat-message.ts'
import { isAsking, isAtWork, isQuiet } from '../../engine/chat/chat-phase.ts'
import type { ChatSessionSnapshot } from '../../engine/chat/chat-session-store.ts'
import { digestOf } from '../../engine/chat/message-digest.ts'
import { tickOfLastTurn } from '../loop/loop-tick.ts'

/**
 * Whether a turn runs and no reply has begun. What it says about itself meanwhile is none, and what was sent into it
 * waits for one only when the agent has read it.
 */
export function turnWorkingRowDue(
  chat: Pick<ChatSessionSnapshot, 'phase' | 'messages' | 'pendingLocalSteerMessageIds'>,
): boolean {
  if (!isAtWork(chat) || isAsking(chat)) return false
  const isUnread = ({ id }: ChatMessage) => id !== undefined && chat.pendingLocalSteerMessageIds.has(id)
  return chat.messages.findLast((message) => !digestOf(message).status && !isUnread(message))?.role === 'user'
}

/** Whether the newest prompt has got any words yet, or other work. */
export const hasAnswerBegun = ({ messages }: Pick<ChatSessionSnapshot, 'messages'>): boolean =>
  messages.findLast((message) => {
    const { status, isResults } = digestOf(message)
    return !status && !isResults && !message.metadata.steer
  })?.role === 'assistant'

/** A turn that ended without a reply, or in the middle of its work. */
export interface UnansweredPrompt {
  kind: 'prompt' | 'midway'
  message: ChatMessage
  /** The engine says that it broke off because the application, or the engine itself, went away. */
  isCutOff?: true
}

type ChatFacts = Pick<ChatSessionSnapshot, 'phase' | 'activeRunId' | 'submitError' | 'messages'>

export function unansweredPromptOf(
  chat: ChatFacts,
  /** Undefined as long as the engine has not said what it is doing. */
  isRunning: boolean | undefined,
): UnansweredPrompt | undefined {
  const newest = chat.messages.at(-1)
  if (!isQuiet(chat) || chat.submitError !== undefined || isRunning !== false || !newest?.metadata.userVisible) return
  // What becomes of a tick that broke off is the loop's business.
  if (tickOfLastTurn(chat.messages) !== undefined) return
  const cut = cutOffMessage(chat.messages)
  if (cut) return { kind: digestOf(cut).prompt ? 'prompt' : 'midway', message: cut, isCutOff: true }
  if (newest.role === 'user' && newest.content.some(hasVisibleText)) return { kind: 'prompt', message: newest }
  const message = midwayToolMessage(chat.messages)
  return message && { kind: 'midway', message }
}

/** What the person or the agent said or did last in a turn that was cut off. Thoughts alone are no reply. */
function cutOffMessage(messages: Messages): ChatMessage | undefined {
  const own = messages.filter(({ metadata }) => metadata.vevevVisible)
  return own.at(-1)?.metadata.cutOff && own.findLast(lastOf)
}

const hasVisibleText = (item: MessageContent) => item.type === 'text' && item.text.trim() !== ''

/** The last item of a message that is more than a thought. */
const lastOf = ({ content }: ChatMessage) =>
  content.findLast((item) => item.type !== 'thinking' && (item.type !== 'text' || hasVisibleText(item)))

/** The message with the tool call or the result after which nothing was said. */
function midwayToolMessage(messages: Messages): ChatMessage | undefined {
  const message = messages.findLast(lastOf)
  const type = message && lastOf(message)!.type
  const isTool = type === 'toolRequest' || type === 'toolResponse'
  return isTool && message?.metadata.userVisible ? message : undefined
}
