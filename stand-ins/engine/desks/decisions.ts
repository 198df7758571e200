import { asKnownHere, keepOutcome, knownHere } from '../../../src/main/agent-desk/own-decisions.ts'
import { type DeskDecision, isPendingDraft } from '../../../src/shared/agent-desk/desk-records.ts'
import type { Ask, Desk, Draft } from './desk.ts'

/** What a decision makes of a draft that waits. What is settled stays so, however often it is decided again. */
const statuses: Record<string, string> = { approve: 'approved', done: 'done', decline: 'declined' }

/** Until a lane was told of an answer, the question is as the person has left it. */
function answerOf({ decision = '', text = '' }: DeskDecision = {}): Pick<Ask, 'status' | 'answer'> {
  const status = { reply: 'answered', dismiss: 'dismissed' }[decision]
  return status ? { status, answer: text.trim() } : { status: 'open', answer: undefined }
}

/** Carries out what the person has decided in Vesk. What its folder says of that counts for nothing: others may write there. */
export function takeDecisions(desk: Desk): { asks: Ask[]; drafts: Draft[] } {
  const held = desk.unreadable()
  if (held) throw held
  const asks = desk.asks().map((ask) => (ask.told_tick ? ask : { ...ask, ...answerOf(knownHere(desk.dir, ask)) }))
  const drafts = desk.drafts().map((draft) => {
    if (!isPendingDraft(draft)) return draft
    const known = knownHere(desk.dir, draft)
    const status = statuses[known.decision ?? '']
    if (!status) return asKnownHere(draft, known)
    const decided = { ...draft, status }
    if (status !== 'approved') keepOutcome(desk.dir, decided)
    return decided
  })
  return { asks, drafts }
}

/** It may have reached its place. Only the person can tell, so it is not tried again unasked. */
export const CUT_OFF = {
  status: 'failed',
  result: 'The post was cut off. Look whether it arrived before you approve it again.',
}

export function failCutOffPosts(desk: Desk) {
  const drafts = desk.drafts()
  const cutOff = drafts.filter(({ status }) => status === 'posting')
  for (const draft of cutOff) keepOutcome(desk.dir, Object.assign(draft, CUT_OFF))
  if (cutOff.length > 0) desk.write('prepared.json', drafts)
}
