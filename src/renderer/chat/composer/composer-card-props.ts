import type { RefObject } from 'react'
import type { ChatController, SubmitPayload } from '../controller/chat-controller.ts'
import type { ChangeDroppedFiles, DroppedFiles } from './dropped-files.ts'

/**
 * All that the card is told. None of it changes while an answer streams, so that typing stays light. What the card
 * wants to know of the messages it takes with `useChat`.
 */
export interface ComposerCardProps
  extends Pick<ChatController, 'chatState' | 'onSteerQueuedMessage' | 'queueProcessingBlocked'> {
  /** The pane focuses the text box through it. */
  inputRef: RefObject<HTMLTextAreaElement | null>
  sessionId: string
  /** False when the chat cannot take the prompt now: the text and its attachments then stay with the card. */
  handleSubmit: (payload: SubmitPayload) => boolean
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
  /** What goes with the next message, wherever in the chat it was dropped. */
  droppedFiles: DroppedFiles
  setDroppedFiles: ChangeDroppedFiles
  sessionModel?: string
  sessionProvider?: string
  sessionLoaded: boolean
  workingDir?: string
  /** Settles when the session uses the folder. */
  onWorkingDirChange: (path: string) => Promise<void>
}
