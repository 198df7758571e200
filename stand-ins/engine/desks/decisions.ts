import { type DeskDraft, readDecision } from '../../../src/shared/agent-desk/desk-records.ts'
import { parsedJson } from '../../../src/shared/parsed-json.ts'
import type { Ask, Desk } from './desk.ts'

/** How far the decisions were read. */
const PLACE = 'decisions.read'

const isWaiting = ({ status }: DeskDraft) => status === 'staged' || status === 'approved' || status === 'failed'

/** What a decision makes of a draft that waits. What is settled stays so, however often it is decided again. */
const statuses: Record<string, string> = { approve: 'approved', done: 'done', decline: 'declined' }

/**
 * Carries out what the person decided since the last tick. Reading a decision twice changes nothing, so that none is
 * lost when the runner ends in the middle; and all are read before anything is posted.
 */
export function takeDecisions(desk: Desk): { asks: Ask[]; drafts: DeskDraft[]; settled: string[] } {
  const [asks, drafts] = [desk.asks(), desk.drafts()]
  const settled: string[] = []
  const { lines, end } = desk.decisionsSince(Number(desk.text(PLACE)) || 0)
  for (const line of lines) {
    const { id, decision = '', text = '' } = (line && readDecision(parsedJson(line))) || {}
    const ask = id && asks.find((each) => each.id === id && each.status === 'open')
    const draft = id && drafts.find((each) => each.id === id && isWaiting(each))
    if (ask && decision === 'reply') Object.assign(ask, { status: 'answered', answer: text.trim() })
    else if (ask && decision === 'dismiss') Object.assign(ask, { status: 'dismissed', answer: text.trim() })
    else if (draft && Object.hasOwn(statuses, decision) && draft.status !== statuses[decision]) {
      draft.status = statuses[decision]
      if (decision !== 'approve')
        settled.push(
          `The draft ${id} for ${draft.target} was ${decision === 'done' ? 'posted by the person' : 'declined'}.`,
        )
    }
  }
  desk.write('asks.json', asks)
  desk.write('prepared.json', drafts)
  desk.write(PLACE, String(end))
  return { asks, drafts, settled }
}

/** A post that was cut off may have reached its place. Only the person can tell, so it is not tried again unasked. */
export function failCutOffPosts(desk: Desk) {
  const drafts = desk.drafts()
  const cutOff = drafts.filter(({ status }) => status === 'posting')
  for (const draft of cutOff)
    Object.assign(draft, {
      status: 'failed',
      result: 'The post was cut off. Look whether it arrived before you approve it again.',
    })
  if (cutOff.length > 0) desk.write('prepared.json', drafts)
}
