import { cachePerObject } from '../../../shared/cache-per-object.ts'
import type { ChatMessage, Messages } from '../../engine-client/chat/chat-message.ts'
import { isCompactionNotice, messageTextAndImages } from '../../engine-client/chat/message-reading.ts'

/** How a message relates to the sequence of steps before it. */
type Step = 'aside' | 'begins' | 'continues' | 'ends'

const chainStepOf = cachePerObject((message: ChatMessage): Step => {
  const has = (type: string) => message.content.some((item) => item.type === type)
  return has('toolRequest')
    ? messageTextAndImages(message).textContent.trim()
      ? 'begins'
      : 'continues'
    : has('toolResponse') || isTemporaryMessage(message)
      ? 'aside'
      : 'ends'
})

/**
 * Whether a message only mattered while a step was running: a request for permission, or the line about what the agent
 * is doing.
 */
const isTemporaryMessage = ({ content }: ChatMessage) =>
  content.every(
    (item) =>
      (item.type === 'actionRequired' && item.data.actionType === 'toolConfirmation') ||
      (item.type === 'systemNotification' &&
        item.notificationType === 'thinkingMessage' &&
        !isCompactionNotice(item.data)),
  )

/** Finds sequences of assistant messages that only call tools. Returns the message indices of each. */
export function findToolChains(messages: Messages): readonly (readonly number[])[] {
  const runs: number[][] = [[]]
  for (const [index, message] of messages.entries()) {
    const step = chainStepOf(message)
    if (step === 'aside') continue
    if (step !== 'continues') runs.push([])
    if (step !== 'ends') runs.at(-1)!.push(index)
  }
  return runs.filter((run) => run.length > 1)
}
