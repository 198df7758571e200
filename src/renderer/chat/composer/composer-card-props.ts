import type { RefObject } from 'react'

/**
 * All that the card is told. None of it changes while an answer streams, so that typing stays light. What the card
 * wants to know of the messages it takes with `useChat`.
 */
export interface ComposerCardProps {
  /** The pane focuses the text box through it. */
  inputRef: RefObject<HTMLTextAreaElement | null>
  sessionId: string
  /** The texts of the person's messages, newest first. */
  commandHistory: readonly string[]
  /** The prompt of the chat's recipe, once that is accepted. It enters only an untouched box. */
  initialPrompt: string
  totalTokens?: number
  accumulatedInputTokens?: number
  accumulatedOutputTokens?: number
  accumulatedCost?: number
  sessionModel?: string
  sessionProvider?: string
  sessionLoaded: boolean
  workingDir?: string
  /** Settles when the session uses the folder. */
  onWorkingDirChange: (path: string) => Promise<void>
}
