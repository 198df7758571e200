import { unixSeconds } from '../../../shared/time/times.ts'
import type { ChatMessage, MessageContent } from './chat-message.ts'

export interface Attachment {
  /** An image, unless it says "audio" or "video". */
  kind?: string
  /** Base64 */
  data: string
  mimeType: string
  name?: string
}

export const newMessageId = () => Math.random().toString(36).slice(2, 10)

/** What the person wrote and attached, as a message of the chat. */
export function buildUserMessage(text: string, attachments: readonly Attachment[] = []): ChatMessage {
  const content: MessageContent[] = text.trim() ? [{ type: 'text', text }] : []
  for (const { kind, data, mimeType, name } of attachments) {
    if (kind === 'audio' || kind === 'video')
      content.push({ type: 'media', kind, data, mimeType, ...(name && { name }) })
    else content.push({ type: 'image', data, mimeType })
  }
  return {
    id: newMessageId(),
    role: 'user',
    created: unixSeconds(),
    content,
    metadata: { userVisible: true, vevevVisible: true },
  }
}

/** What the person attached to a message, to send it again. */
export const attachmentsOf = ({ content }: ChatMessage): Attachment[] =>
  content.flatMap((item) => {
    if (item.type === 'image') return { data: item.data, mimeType: item.mimeType }
    if (item.type !== 'media') return []
    const { kind, data, mimeType, name } = item
    return { kind, data, mimeType, name }
  })
