import type { ChatMessage, Messages } from '../../engine/chat/chat-message.ts'
import { isBeingCut, isLoading, isPromptOnItsWay, isQuiet } from '../../engine/chat/chat-phase.ts'
import type { ChatSessionSnapshot } from '../../engine/chat/chat-session-store.ts'
import { type PromptPlace, promptAt, timesSaid } from '../../engine/chat/prompt-place.ts'
import { writeRecords } from '../../stores/lasting-records.ts'
import type { SubmitPayload } from '../controller/chat-controller.ts'
import { createKept } from '../kept-by-chat.ts'

/** A prompt that has left, until it is known that the engine has it. */
export interface PromptUnderWay extends SubmitPayload {
  /** How often the conversation held its text before. */
  saidBefore: number
  /** It goes into a running turn. */
  isSteered?: true
  /** It goes into a fork that is being made, or has yet to take it. */
  isForked?: true
  /** The message of which it is another version. */
  rewrites?: PromptPlace
  /** Its window has gone. */
  isLeftBehind?: true
}

export const promptsUnderWay = createKept<readonly PromptUnderWay[]>([], (prompts) => prompts.length > 0, {
  record: 'queue',
  name: 'underWay',
  restored: (prompts) => prompts.map((prompt) => ({ ...prompt, isLeftBehind: true })),
})

/** `messages`: the conversation without it. */
export function promptLeaves(
  sessionId: string,
  prompt: SubmitPayload & Pick<PromptUnderWay, 'isSteered' | 'isForked' | 'rewrites'>,
  messages: Messages,
) {
  const { msg, images, rewrites } = prompt
  // A command leaves nothing in the conversation by which it could be known there.
  if ((msg.trim() || images.length > 0) && (rewrites || !msg.trim().startsWith('/'))) {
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

/** The fork is there, and keeps it until it has gone. */
export function promptForked(sessionId: string, forkId: string, text: string) {
  const prompt = promptsUnderWay.get(sessionId).find(({ msg, isForked }) => isForked && msg === text)
  if (!prompt) return
  promptSettled(sessionId, prompt)
  promptsUnderWay.set(forkId, [prompt])
}

interface Rewritten {
  message: ChatMessage
  text: string
}

/** Those of which nothing is known yet, and those of another window that the engine never had. Of these, some are still to replace a message. */
export function sortedOut(prompts: readonly PromptUnderWay[], chat: ChatSessionSnapshot) {
  const { session, messages } = chat
  const isLoaded = session !== undefined && !isLoading(chat)
  const unsent: SubmitPayload[] = []
  const rewritten: Rewritten[] = []
  const underWay = prompts.flatMap((prompt) => {
    if (prompt.isLeftBehind) {
      // A turn may still be about to tell what went into it.
      if (!isLoaded || (prompt.isSteered && !isQuiet(chat))) return prompt
      const { msg, images, needsYouAnswers, answerOn, rewrites } = prompt
      if (timesSaid(messages, msg) > prompt.saidBefore) return []
      const message = rewrites && promptAt(messages, rewrites)
      if (message) rewritten.push({ message, text: msg })
      else unsent.push({ msg, images, needsYouAnswers, answerOn })
      return []
    }
    const isLeaving = prompt.isSteered || prompt.isForked || isBeingCut(chat) || isPromptOnItsWay(chat)
    return isLeaving ? prompt : []
  })
  return { underWay, unsent, rewritten }
}

/** Lets go of what has arrived, and gives what another window was sending as it went and the engine never had. */
export function takeUnsent(sessionId: string, chat: ChatSessionSnapshot | undefined) {
  const prompts = promptsUnderWay.get(sessionId)
  if (!chat || prompts.length === 0) return
  const { underWay, ...left } = sortedOut(prompts, chat)
  if (underWay.length < prompts.length) promptsUnderWay.set(sessionId, underWay)
  return left
}
