import type { ChatMessage, Messages } from './chat-message.ts'
import { isPageOnlyMessage } from './fold-notices.ts'
import { messageToolResponses } from './message-reading.ts'

const isPrompt = (message: ChatMessage) => message.role === 'user' && messageToolResponses(message).length === 0

/**
 * Returns what is left of a conversation after the engine has deleted all messages from a certain time on, in Unix
 * seconds.
 */
export function truncateMessages(messages: Messages, from: number): Messages {
  if (from === 0) return []
  const first = messages.findIndex((message) => message.created >= from && !isPageOnlyMessage(message))
  if (first < 0) return messages
  if (messages.some((message) => isPrompt(message) && message.created === from)) return messages.slice(0, first)
  // A cut always starts at a prompt. The time alone can miss that prompt, because the page dates its own prompts by a
  // clock that may be behind the engine's.
  const prompt = messages.slice(0, first + 1).findLastIndex(isPrompt)
  return messages.slice(0, prompt < 0 ? first : prompt)
}
