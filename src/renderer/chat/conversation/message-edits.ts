import type { ChatMessage } from '../../engine/chat/chat-message.ts'
import { createKept } from '../kept-by-chat.ts'

/** The person's messages as they are being rewritten, by their ids. */
export const messageEdits = createKept<Readonly<Record<string, string>>>({}, (edits) => Object.keys(edits).length > 0, {
  record: 'edits',
  name: 'texts',
  restored: (texts) => texts,
})

/** No text ends the edit. */
export function writeEdit(sessionId: string, messageId: string, text: string | undefined) {
  const { [messageId]: _, ...others } = messageEdits.get(sessionId)
  messageEdits.set(sessionId, text === undefined ? others : { ...others, [messageId]: text })
}

/** Not every engine gives its messages ids. */
export const editKeyOf = ({ id, created }: ChatMessage) => id ?? String(created)
