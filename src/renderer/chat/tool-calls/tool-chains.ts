import { oncePerObject } from '../../../shared/once-per-object.ts'
import type { ChatMessage, Messages } from '../../engine/chat/chat-message.ts'
import { isCompactionNotice, messageTextAndImages } from '../../engine/chat/message-reading.ts'

/** How a message stands to the run of steps before it. */
type Step = 'aside' | 'begins' | 'continues' | 'ends'

const stepOf = oncePerObject((message: ChatMessage): Step => {
  const has = (type: string) => message.content.some((item) => item.type === type)
  return has('toolRequest')
    ? messageTextAndImages(message).textContent.trim()
      ? 'begins'
      : 'continues'
    : has('toolResponse') || isPassing(message)
      ? 'aside'
      : 'ends'
})

/** What was said only while a step ran: the question whether it may, and the line about what the agent does. */
const isPassing = ({ content }: ChatMessage) =>
  content.every(
    (item) =>
      (item.type === 'actionRequired' && item.data.actionType === 'toolConfirmation') ||
      (item.type === 'systemNotification' &&
        item.notificationType === 'thinkingMessage' &&
        !isCompactionNotice(item.data)),
  )

/** Runs of assistant messages that only call tools, as lists of their indices. */
export function toolChainRuns(messages: Messages): readonly (readonly number[])[] {
  const runs: number[][] = [[]]
  for (const [index, message] of messages.entries()) {
    const step = stepOf(message)
    if (step === 'aside') continue
    if (step !== 'continues') runs.push([])
    if (step !== 'ends') runs.at(-1)!.push(index)
  }
  return runs.filter((run) => run.length > 1)
}
