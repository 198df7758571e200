import type { Messages } from './chat-message.ts'
import { isPageMessage } from './fold-notices.ts'

/**
 * The list with its newest prompt dated after everything that the engine dated before it. Conversations are cut by whole
 * seconds: with a prompt of the same second, editing it would cut the end of the turn before. What is `known` keeps its
 * date.
 */
export function datePrompt(messages: Messages, known: Messages): Messages {
  const prompt = messages.at(-1)
  if (prompt?.role !== 'user' || known.some((message) => message === prompt || (prompt.id && message.id === prompt.id)))
    return messages
  let newest = 0
  for (const message of messages.slice(0, -1))
    if (!isPageMessage(message)) newest = Math.max(newest, message.extended ?? message.created)
  return prompt.created > newest ? messages : messages.with(-1, { ...prompt, created: newest + 1 })
}
