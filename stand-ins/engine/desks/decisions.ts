import { readDecision } from '../../../src/shared/agent-desk/desk-records.ts'
import { parsedJson } from '../../../src/shared/parsed-json.ts'
import type { Ask, Desk, Draft } from './desk.ts'

/** How far the decisions were read. */
const PLACE = 'decisions.read'

const isWaiting = ({ status }: Draft) => status === 'staged' || status === 'approved' || status === 'failed'

/** What a decision makes of a draft that waits. What is settled stays so, however often it is decided again. */
const statuses: Record<string, string> = { approve: 'approved', done: 'done', decline: 'declined' }

/** Who agreed before a post failed has not said that it may be tried again. */
const isOutdated = ({ failed_at = '' }: Draft, decision: string, ts: string) => decision === 'approve' && ts < failed_at

/**
 * Carries out what the person has decided since the last time. Reading a decision twice changes nothing, so that none is
 * lost when the runner ends in the middle.
 */
export function takeDecisions(desk: Desk): { asks: Ask[]; drafts: Draft[] } {
  const [asks, drafts] = [desk.asks(), desk.drafts()]
  const from = Number(desk.text(PLACE)) || 0
  const { lines, end } = desk.decisionsSince(from)
  if (end === from) return { asks, drafts }
  // Until it was read, a decision could be taken back by another.
  const last = new Map(lines.map((line) => readDecision(parsedJson(line))).map((read) => [read?.id, read ?? {}]))
  for (const { id, decision = '', text = '', ts = '' } of last.values()) {
    const ask = id && asks.find((each) => each.id === id && each.status === 'open')
    const draft = id && drafts.find((each) => each.id === id && isWaiting(each))
    if (ask && decision === 'reply') Object.assign(ask, { status: 'answered', answer: text.trim() })
    else if (ask && decision === 'dismiss') Object.assign(ask, { status: 'dismissed', answer: text.trim() })
    else if (draft && Object.hasOwn(statuses, decision) && !isOutdated(draft, decision, ts))
      draft.status = statuses[decision]
  }
  desk.write('asks.json', asks)
  desk.write('prepared.json', drafts)
  desk.write(PLACE, String(end))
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
