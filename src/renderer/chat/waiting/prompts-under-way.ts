import type { Messages } from '../../engine/chat/chat-message.ts'
import { isLoading, isPromptOnItsWay } from '../../engine/chat/chat-phase.ts'
import type { ChatSessionSnapshot } from '../../engine/chat/chat-session-store.ts'
import { digestOf } from '../../engine/chat/message-digest.ts'
import { writeRecords } from '../../stores/lasting-records.ts'
import type { SubmitPayload } from '../controller/chat-controller.ts'
import { createKept } from '../kept-by-chat.ts'

/** A prompt that has left, until it is known that the engine has it. */
export interface PromptUnderWay extends SubmitPayload {
  /** How often the conversation held its text before. */
  saidBefore: number
  /** It goes into a running turn. */
  isSteered?: true
  /** Its window has gone. */
  isLeftBehind?: true
}

export const promptsUnderWay = createKept<readonly PromptUnderWay[]>([], (prompts) => prompts.length > 0, {
  record: 'queue',
  name: 'underWay',
  restored: (prompts) => prompts.map((prompt) => ({ ...prompt, isLeftBehind: true })),
})

const timesSaid = (messages: Messages, text: string) =>
  messages.filter((message) => digestOf(message).prompt?.text.trim() === text.trim()).length

/** `messages`: the conversation without it. */
export function promptLeaves(
  sessionId: string,
  prompt: SubmitPayload & Pick<PromptUnderWay, 'isSteered'>,
  messages: Messages,
) {
  const { msg, images } = prompt
  // A command leaves nothing in the conversation by which it could be known there.
  if ((msg.trim() || images.length > 0) && !msg.trim().startsWith('/')) {
    const prompts = promptsUnderWay.get(sessionId)
    // What is sent again is the same prompt.
    const earlier = prompts.find((known) => known.msg === msg)
    const saidBefore = earlier?.saidBefore ?? timesSaid(messages, msg)
    promptsUnderWay.set(sessionId, [...prompts.filter((known) => known !== earlier), { ...prompt, saidBefore }])
  }
  // Whatever happens to the window in the next moment, what has gone must not still wait there.
  void writeRecords()
}

/** It has arrived, or waits again. */
export const promptSettled = (sessionId: string, { msg }: SubmitPayload) =>
  promptsUnderWay.set(
    sessionId,
    promptsUnderWay.get(sessionId).filter((prompt) => prompt.msg !== msg),
  )

/** Those of which nothing is known yet, and those of another window that the engine never had. */
export function sortedOut(prompts: readonly PromptUnderWay[], chat: ChatSessionSnapshot) {
  const { session, messages } = chat
  const isLoaded = session !== undefined && !isLoading(chat)
  const unsent: SubmitPayload[] = []
  const underWay = prompts.flatMap((prompt) => {
    if (prompt.isLeftBehind) {
      if (!isLoaded) return prompt
      const { msg, images, needsYouAnswers, answerOn } = prompt
      if (timesSaid(messages, msg) <= prompt.saidBefore) unsent.push({ msg, images, needsYouAnswers, answerOn })
      return []
    }
    return prompt.isSteered || isPromptOnItsWay(chat) ? prompt : []
  })
  return { underWay, unsent }
}

/** Lets go of what has arrived, and gives what another window was sending as it went and the engine never had. */
export function takeUnsent(sessionId: string, chat: ChatSessionSnapshot | undefined): SubmitPayload[] {
  const prompts = promptsUnderWay.get(sessionId)
  if (!chat || prompts.length === 0) return []
  const { underWay, unsent } = sortedOut(prompts, chat)
  if (underWay.length < prompts.length) promptsUnderWay.set(sessionId, underWay)
  return unsent
}
