import type { RefObject } from 'react'
import type { ChatState } from '../../engine/chat/chat-message.ts'
import type { ChatController, SubmitPayload } from '../controller/chat-controller.ts'
import type { DroppedFile } from './dropped-files.ts'

/**
 * All that the card is told. None of it changes while an answer streams, so that typing stays light. What the card
 * wants to know of the messages it takes with `useChat`.
 */
export interface ComposerCardProps
  extends Pick<
    ChatController,
    'chatState' | 'onSteerQueuedMessage' | 'pauseQueueOnStop' | 'queueProcessingBlocked' | 'submitError'
  > {
  /** The pane focuses the text box through it. */
  inputRef: RefObject<HTMLTextAreaElement | null>
  sessionId: string
  /** False when the chat cannot take the prompt now: the text and its attachments then stay with the card. */
  handleSubmit: (payload: SubmitPayload) => boolean
  chatState: ChatState
  onStop: () => void
  /** Answers to the agent's questions go first. */
  queueHeld: boolean
  /** The texts of the person's messages, newest first. */
  commandHistory: readonly string[]
  /** Goes into the box, and again whenever it changes. */
  initialValue: string
  /** The prompt of the chat's recipe. It enters only an untouched box, and only once the recipe is accepted. */
  initialPrompt: string
  recipeAccepted: boolean
  totalTokens?: number
  accumulatedInputTokens?: number
  accumulatedOutputTokens?: number
  accumulatedCost?: number
  /** Files that were dropped on the conversation. */
  droppedFiles: readonly DroppedFile[]
  setDroppedFiles: (update: (files: readonly DroppedFile[]) => readonly DroppedFile[]) => void
  sessionModel?: string
  sessionProvider?: string
  sessionLoaded: boolean
  workingDir?: string
  /** Settles when the session uses the folder. */
  onWorkingDirChange: (path: string) => Promise<void>
  /** The card shows at once, without fading in. */
  disableAnimation: boolean
}
