import type { ComponentType, ReactNode } from 'react'
import type { ChatMessage } from '../../engine/chat/chat-message.ts'
import { usePlace } from '../../foundation/places/create-place.ts'
import { answerNotices } from '../places.ts'
import { readSplitRecord, type SplitRecord } from '../tool-calls/split-record.ts'

/** An answer as it came, with what the engine wrote at its end. */
interface AnswerEnding {
  message: ChatMessage
  text: string
  /** What happened meanwhile to the Macs of a split model. */
  split?: SplitRecord
}

export interface AnswerNoticeProps<Found> extends AnswerEnding {
  found: Found
  /** There is something above the notice that can be read. */
  hasAnswer: boolean
  /** Its message is the last of the conversation. */
  isLive: boolean
  /** Its turn has called a tool, so that asking again goes on from there. */
  hasWorked: boolean
  /** Asks again. Absent when the chat has gone on, and when the prompt cannot be sent again as it was. */
  onRetry?: () => void
  /** Asks again, and has that one turn answered by a node. There whenever `onRetry` is. */
  onAnswerOn?: (nodeId: string) => void
}

interface Reading<Found> {
  /** The answer without what the notice says. */
  answer: string
  found: Found
}

type Drawn = (facts: Omit<AnswerNoticeProps<never>, 'found' | keyof AnswerEnding>) => ReactNode

/** Recognises an ending, and draws what there is to say about it. */
export type AnswerNotice = (ending: AnswerEnding) => { answer: string; draw: Drawn } | undefined

export const answerNotice =
  <Found,>(
    read: (ending: AnswerEnding) => Reading<Found> | undefined,
    Notice: ComponentType<AnswerNoticeProps<Found>>,
  ): AnswerNotice =>
  (ending) => {
    const reading = read(ending)
    return (
      reading && {
        answer: reading.answer,
        draw: (facts) => <Notice {...ending} {...facts} found={reading.found} />,
      }
    )
  }

/** What an answer says itself, and what the application has to say about its ending. */
export function useEnding(message: ChatMessage, written: string): { answer: string; draw?: Drawn } {
  const notices = usePlace(answerNotices)
  const reading = readSplitRecord(written)
  const ending = { message, text: reading.text, split: reading.kind === 'record' ? reading.record : undefined }
  for (const read of notices) {
    const found = read(ending)
    if (found) return found
  }
  return { answer: reading.text }
}
