import type { ChatMessage, Messages } from './chat-message.ts'
import { digestOf } from './message-digest.ts'

/**
 * A prompt as every window and the engine know it: by what it says, and how often that was said before. Its id is of no
 * use there: the engine never learns the one that a page gives, and not every engine gives its own.
 */
export interface PromptPlace {
  readonly said: string
  readonly saidBefore: number
}

const saidIn = (messages: Messages, text: string) =>
  messages.filter((message) => digestOf(message).prompt?.text.trim() === text.trim())

export const timesSaid = (messages: Messages, text: string): number => saidIn(messages, text).length

/** `before`: the conversation up to the prompt. */
export function placeOf(prompt: ChatMessage, before: Messages): PromptPlace {
  const said = digestOf(prompt).prompt?.text ?? ''
  return { said, saidBefore: timesSaid(before, said) }
}

/** Nothing when the conversation has it no more. */
export const promptAt = (messages: Messages, { said, saidBefore }: PromptPlace): ChatMessage | undefined =>
  saidIn(messages, said)[saidBefore]
