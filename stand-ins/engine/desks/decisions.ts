import { asApprovedHere, decisionsFor } from '../../../src/main/agent-desk/own-decisions.ts'
import { type DeskDecision, isPendingDraft, readDecision } from '../../../src/shared/agent-desk/desk-records.ts'
import { parsedJson } from '../../../src/shared/parsed-json.ts'
import type { Ask, Desk, Draft } from './desk.ts'

/** How far the decisions in the desk's folder were read. */
const PLACE = 'decisions.read'

/** What a decision makes of a draft that waits. What is settled stays so, however often it is decided again. */
const statuses: Record<string, string> = { approve: 'approved', done: 'done', decline: 'declined' }

/** Who agreed before a post failed has not said that it may be tried again. */
const isOutdated = ({ failed_at = '' }: Draft, { decision, ts = '' }: DeskDecision) =>
  decision === 'approve' && ts < failed_at

/** Until a lane was told of an answer, the question is as the person has left it. */
function answerOf({ decision = '', text = '' }: DeskDecision = {}): Pick<Ask, 'status' | 'answer'> {
  const status = { reply: 'answered', dismiss: 'dismissed' }[decision]
  return status ? { status, answer: text.trim() } : { status: 'open', answer: undefined }
}

/** Whether the person has not answered otherwise since the desk took that. */
export function isLastAnswer({ dir }: Desk, ask: Ask): boolean {
  const { status, answer } = answerOf(decisionsFor(dir)(ask))
  return status === ask.status && answer === ask.answer
}

/**
 * Carries out what was decided since the last time. Whoever writes in the desk's folder can keep a draft from being posted,
 * as a program of the person's may. But only Vesk knows what they have agreed to, and what they have answered.
 */
export function takeDecisions(desk: Desk): { asks: Ask[]; drafts: Draft[] } {
  const decisionOn = decisionsFor(desk.dir)
  const { lines, end } = desk.decisionsSince(Number(desk.text(PLACE)) || 0)
  const refusals = new Map<string | undefined, DeskDecision>()
  for (const line of lines) {
    const said = readDecision(parsedJson(line))
    if (said?.decision === 'decline' || said?.decision === 'done') refusals.set(said.id, said)
  }

  const asks = desk.asks().map((ask) => (ask.told_tick ? ask : { ...ask, ...answerOf(decisionOn(ask)) }))
  const drafts = desk.drafts().map((draft) => {
    if (!isPendingDraft(draft)) return draft
    const [own, refusal] = [decisionOn(draft), refusals.get(draft.id)]
    const last = !own || (refusal?.ts ?? '') > (own.ts ?? '') ? refusal : own
    const status = last && !isOutdated(draft, last) ? statuses[last.decision ?? ''] : undefined
    return status ? { ...draft, status } : asApprovedHere(draft, decisionOn)
  })
  desk.update('asks.json', asks)
  desk.update('prepared.json', drafts)
  desk.update(PLACE, String(end))
  return { asks, drafts }
}

export const failedNow = () => ({ status: 'failed', failed_at: new Date().toISOString() })

/** A post that was cut off may have reached its place. Only the person can tell, so it is not tried again unasked. */
export function failCutOffPosts(desk: Desk) {
  const drafts = desk.drafts()
  const cutOff = drafts.filter(({ status }) => status === 'posting')
  for (const draft of cutOff)
    Object.assign(draft, {
      ...failedNow(),
      result: 'The post was cut off. Look whether it arrived before you approve it again.',
    })
  if (cutOff.length > 0) desk.write('prepared.json', drafts)
}
