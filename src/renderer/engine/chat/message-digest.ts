import { oncePerObject } from '../../../shared/once-per-object.ts'
import type {
  ActionRequiredContent,
  ChatMessage,
  CompactionNotice,
  SystemNotificationContent,
  ToolConfirmation,
  ToolRequestContent,
  ToolResponseContent,
} from './chat-message.ts'
import {
  compactionNoticeData,
  messageToolRequests,
  messageToolResponses,
  toolConfirmationContent,
} from './message-reading.ts'

/** What a message says about itself, read once: messages are replaced, never changed. */
interface MessageDigest {
  requests: readonly ToolRequestContent[]
  responses: readonly ToolResponseContent[]
  /** It brings nothing but results of tools. */
  isResults: boolean
  confirmation?: ActionRequiredContent<ToolConfirmation>
  compaction?: CompactionNotice
  /** A line of its own; used-up credits count more than anything else that it says. */
  notice?: SystemNotificationContent
  /** What the turn is doing, for as long as it does. */
  status?: string
  /** What the person wrote and attached. */
  prompt?: { text: string; hasAttachments: boolean }
}

export const digestOf = oncePerObject(readMessage)

const NONE: readonly never[] = []

function readMessage(message: ChatMessage): MessageDigest {
  const { role, content } = message
  const requests = messageToolRequests(message)
  const responses = messageToolResponses(message)
  const notices = content.filter((item) => item.type === 'systemNotification')
  const noticeOf = (type: SystemNotificationContent['notificationType']) =>
    notices.find(({ notificationType }) => notificationType === type)
  const isResults = responses.length > 0 && responses.length === content.length
  return {
    requests: requests.length ? requests : NONE,
    responses: responses.length ? responses : NONE,
    isResults,
    confirmation: toolConfirmationContent(message),
    compaction: compactionNoticeData(message),
    notice: noticeOf('creditsExhausted') ?? noticeOf('inlineMessage'),
    status: statusMessageText(message),
    ...(role === 'user' && !isResults && { prompt: promptOf(message) }),
  }
}

function promptOf({ content }: ChatMessage) {
  const texts = content.filter((item) => item.type === 'text').map(({ text }) => text)
  return { text: texts.join(''), hasAttachments: content.some(({ type }) => type === 'image' || type === 'media') }
}

/** The text of a passing line that says what the agent does. */
function statusMessageText({ id, role, content }: ChatMessage): string | undefined {
  if (role !== 'assistant' || !isLiveStatusId(id)) return
  let text = ''
  for (const item of content) {
    if (item.type !== 'systemNotification' || item.notificationType !== 'thinkingMessage' || item.data != null) return
    text = item.msg
  }
  return text.trim() || undefined
}

/** The engine rewrites such messages while its turn runs. */
export const isLiveStatusId = (id: string | undefined) => id?.startsWith('acp_status_') === true
