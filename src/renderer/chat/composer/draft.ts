import { createKept } from '../kept-by-chat.ts'
import type { Mention } from './mentions/trigger.ts'
import { NO_RECALL, type Recall } from './recall/recall.ts'

/** What stands in the text box. */
export interface Draft {
  readonly text: string
  /** The person has changed the text, so that it is not to be replaced by an earlier prompt. */
  readonly isTyped: boolean
  readonly recall: Recall
  /** What is being looked up for the text. */
  readonly mention?: Mention
}

export const EMPTY_DRAFT: Draft = { text: '', isTyped: false, recall: NO_RECALL }

/** An earlier prompt is found again; what stood there before it is not. */
export const writtenIn = ({ text, isTyped, recall }: Draft) => (!isTyped && recall.draft) || text

export const drafts = createKept(EMPTY_DRAFT, ({ text }) => text.trim() !== '', {
  record: 'box',
  name: 'text',
  restored: (draft) => ({ ...EMPTY_DRAFT, text: writtenIn(draft), isTyped: draft.isTyped }),
})

/** With a text that was not typed here, below what was. */
export const withPut = (draft: Draft, text: string): Draft =>
  draft.text.trim() ? { ...draft, text: `${draft.text}\n\n${text}`, mention: undefined } : { ...EMPTY_DRAFT, text }

/** Remarks of the transcriber, such as "(music)". */
const REMARK = /\([^)]*\)/g
const SEND_MARK = /\bsubmit[\s.,!?;'"]*$/i

/** The text with what was dictated after it. Who ends with the word "submit" wants it sent. */
export function withDictated(text: string, transcription: string): { text: string; isSent: boolean } | undefined {
  const heard = transcription.replace(REMARK, '').trim()
  if (!heard) return
  const said = heard.replace(SEND_MARK, '').trim()
  const whole = [text.trim(), said].filter(Boolean).join(' ')
  return { text: whole, isSent: SEND_MARK.test(heard) && whole !== '' }
}
