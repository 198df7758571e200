import { snakeToTitle } from '../../../shared/title-words.ts'
import type { Messages } from '../../engine/chat/chat-message.ts'
import { findToolRequest } from '../../engine/chat/fold-messages.ts'
import { messageToolRequests, messageToolResponses } from '../../engine/chat/message-reading.ts'
import { extensionPartOf } from '../tool-calls/tool-name.ts'

/** Whose form waits in a chat: that of the call it names, else of the calls that still run. Nothing when it may be another. */
export function askingExtension(messages: Messages, toolCallId: string | null | undefined): string {
  const named = toolCallId ? findToolRequest(messages, toolCallId) : undefined
  const ended = new Set(messages.flatMap((message) => messageToolResponses(message).map(({ id }) => id)))
  const calls = named ? [named] : messages.flatMap(messageToolRequests).filter(({ id }) => !ended.has(id))
  const [extension = '', ...others] = new Set(calls.map(({ toolCall }) => extensionPartOf(toolCall.value.name)))
  return others.length === 0 ? snakeToTitle(extension) : ''
}
