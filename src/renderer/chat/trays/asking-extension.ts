import { snakeToTitle } from '../../../shared/title-words.ts'
import type { Messages } from '../../engine-client/chat/chat-message.ts'
import { findToolRequest } from '../../engine-client/chat/fold-messages.ts'
import { messageToolRequests, messageToolResponses } from '../../engine-client/chat/message-reading.ts'
import { extensionOfToolName } from '../tool-calls/tool-name.ts'

/**
 * Returns the name of the extension whose form is waiting in a chat. This is the extension that the given tool call
 * belongs to. Without such a call, it is the extension of the calls that are still running, or an empty string if these
 * belong to several extensions.
 */
export function findAskingExtension(messages: Messages, toolCallId: string | null | undefined): string {
  const named = toolCallId ? findToolRequest(messages, toolCallId) : undefined
  const ended = new Set(messages.flatMap((message) => messageToolResponses(message).map(({ id }) => id)))
  const calls = named ? [named] : messages.flatMap(messageToolRequests).filter(({ id }) => !ended.has(id))
  const [extension = '', ...others] = new Set(calls.map(({ toolCall }) => extensionOfToolName(toolCall.value.name)))
  return others.length === 0 ? snakeToTitle(extension) : ''
}
