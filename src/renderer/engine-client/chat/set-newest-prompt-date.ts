import type { Messages } from './chat-message.ts'
import { isPageOnlyMessage } from './fold-notices.ts'

/**
 * Gives the newest prompt a later date than everything before it that the engine has dated. Conversations are cut by
 * whole seconds: if a prompt had the same second as the end of the previous turn, editing the prompt would also delete
 * that end. If the prompt is already among `datedMessages`, it keeps its date.
 */
export function setNewestPromptDate(messages: Messages, datedMessages: Messages): Messages {
  const prompt = messages.at(-1)
  if (
    prompt?.role !== 'user' ||
    datedMessages.some((message) => message === prompt || (prompt.id && message.id === prompt.id))
  )
    return messages
  let newest = 0
  for (const message of messages.slice(0, -1))
    if (!isPageOnlyMessage(message)) newest = Math.max(newest, message.extended ?? message.created)
  return prompt.created > newest ? messages : messages.with(-1, { ...prompt, created: newest + 1 })
}
