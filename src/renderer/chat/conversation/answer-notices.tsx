import type { ComponentType, ReactNode } from 'react'
import type { ChatMessage } from '../../engine/chat/chat-message.ts'
import { answerBeforeProviderError, parseNetworkCut } from '../notices/answer-ending.ts'
import { parseLinkDrop } from '../notices/link-drop.ts'
import { LinkDropNotice } from '../notices/link-drop-notice.tsx'
import { NetworkCutNotice } from '../notices/network-cut-notice.tsx'
import { ProviderErrorNotice } from '../notices/provider-error-notice.tsx'
import { readSplitRecord, type SplitRecord } from '../tool-calls/split-record.ts'

/** An answer as it came, with what the engine wrote at its end. */
export interface AnswerEnding {
  message: ChatMessage
  text: string
  /** What happened meanwhile to the Macs of a split model. */
  split?: SplitRecord
}

export interface AnswerNoticeProps<Found> extends AnswerEnding {
  found: Found
  /** There is something above the notice that can be read. */
  hasAnswer: boolean
  /** Asks again. Absent when the chat has gone on, and when the prompt cannot be sent again as it was. */
  onRetry?: () => void
}

interface Reading<Found> {
  /** The answer without what the notice says. */
  answer: string
  found: Found
}

type Drawn = (facts: Pick<AnswerNoticeProps<never>, 'hasAnswer' | 'onRetry'>) => ReactNode

const notice =
  <Found,>(
    read: (ending: AnswerEnding) => Reading<Found> | undefined,
    Notice: ComponentType<AnswerNoticeProps<Found>>,
  ) =>
  (ending: AnswerEnding): { answer: string; draw: Drawn } | undefined => {
    const reading = read(ending)
    return (
      reading && {
        answer: reading.answer,
        draw: (facts) => <Notice {...ending} {...facts} found={reading.found} />,
      }
    )
  }

/** Where other rooms explain how an answer ended. The first that recognises the ending draws it. */
export const answerNotices = [
  notice(({ text }) => {
    const found = parseLinkDrop(text)
    return found && { answer: found.answer, found }
  }, LinkDropNotice),
  notice(({ text, split }) => {
    const found = split && parseNetworkCut(text)
    return found && { answer: found.answer, found }
  }, NetworkCutNotice),
  notice(({ text, message }) => {
    const found = message.metadata.providerError
    return found && { answer: answerBeforeProviderError(text, found), found }
  }, ProviderErrorNotice),
]

/** What an answer says itself, and what the application has to say about its ending. */
export function readEnding(message: ChatMessage, written: string): { answer: string; draw?: Drawn } {
  const reading = readSplitRecord(written)
  const ending = { message, text: reading.text, split: reading.kind === 'record' ? reading.record : undefined }
  for (const read of answerNotices) {
    const found = read(ending)
    if (found) return found
  }
  return { answer: reading.text }
}
