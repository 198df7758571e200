import { createContext, type RefObject, useContext } from 'react'
import type { TurnElsewhere } from '../../engine/activity/turn-elsewhere.ts'
import type { Composer } from './composer.ts'
import type { ChangeDroppedFiles, DroppedFiles } from './dropped-files.ts'
import type { ModelTarget } from './target.ts'

/** What every part of the card reaches without being handed it. It changes rarely, and not while a person types. */
export interface ComposerScope {
  readonly composer: Composer
  readonly files: DroppedFiles
  readonly changeFiles: ChangeDroppedFiles
  readonly isBusy: boolean
  /** A turn was stopped and has not returned yet. */
  readonly isStopping: boolean
  readonly stop: () => void
  /** The turn that makes the chat busy, when it is not this window's. */
  readonly elsewhere?: TurnElsewhere
  readonly inputRef: RefObject<HTMLTextAreaElement | null>
  /** Who answers the next prompt. */
  readonly target: ModelTarget
  /** Another one was chosen. It counts at once, before the engine has stored it. */
  readonly changeTarget: (target: ModelTarget) => void
  readonly workingDir: string
  /** The tick of the chat's loop that is being answered. */
  readonly tick?: number
  readonly dictation: Dictation
  readonly setDictation: (dictation: Dictation) => void
  /** Takes what the person has said. Where that sends the text, it answers once the text has gone. */
  readonly takeDictation: (transcription: string) => Promise<void>
}

export interface Dictation {
  isRecording: boolean
  isTranscribing: boolean
}

export const NO_DICTATION: Dictation = { isRecording: false, isTranscribing: false }

export const ComposerScopeContext = createContext<ComposerScope | null>(null)

export function useComposerScope(): ComposerScope {
  const scope = useContext(ComposerScopeContext)
  if (!scope) throw new Error('This belongs inside the composer')
  return scope
}
