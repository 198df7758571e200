import type { NeedsYouItem } from '../../../shared/protocol/session-activity.ts'
import { needsYouAnswerText } from '../../engine/activity/needs-you.ts'
import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

/** An answer to one of the agent's questions that waits until the chat can take it. */
export interface QueuedAnswer {
  itemId: string
  question: string
  answer: string
}

export interface UnsentAnswer extends QueuedAnswer {
  /** The question had been closed, or something went wrong. */
  reason: 'closed' | 'failed'
  error?: string
}

export interface NeedsYouAnswerQueue {
  queued: readonly QueuedAnswer[]
  /** The questions whose answers are on their way. */
  sending: readonly string[]
  /** They stay until the person has seen them. */
  unsent: readonly UnsentAnswer[]
}

export const EMPTY_QUEUE: NeedsYouAnswerQueue = { queued: [], sending: [], unsent: [] }

/** By chat, for as long as the window lives. */
const queues = createStore<ReadonlyMap<string, NeedsYouAnswerQueue>>(new Map())

export const answerQueues = {
  subscribe: queues.subscribe,
  get: (sessionId: string): NeedsYouAnswerQueue => queues.get().get(sessionId) ?? EMPTY_QUEUE,
}

function change(sessionId: string, patch: Partial<NeedsYouAnswerQueue>) {
  const next = { ...answerQueues.get(sessionId), ...patch }
  const all = new Map(queues.get())
  if (next.queued.length + next.sending.length + next.unsent.length > 0) all.set(sessionId, next)
  else all.delete(sessionId)
  queues.set(all)
}

export const useNeedsYouAnswers = (sessionId: string): NeedsYouAnswerQueue =>
  useStore(queues, (all) => all.get(sessionId) ?? EMPTY_QUEUE)

/** What the person writes meanwhile goes after them. */
export const hasHeldAnswers = ({ queued, sending }: NeedsYouAnswerQueue) => queued.length > 0 || sending.length > 0

type Question = Pick<NeedsYouItem, 'id' | 'sessionId' | 'question'>

/** A second answer to a question takes the place of the first. */
export function queueAnswer({ id, sessionId, question }: Question, answer: string) {
  const { queued } = answerQueues.get(sessionId)
  const entry = { itemId: id, question, answer }
  const at = queued.findIndex(({ itemId }) => itemId === id)
  change(sessionId, { queued: at < 0 ? [...queued, entry] : queued.with(at, entry) })
}

/** Takes an answer back before it has gone. */
export function takeQueuedAnswer(sessionId: string, itemId: string): string | undefined {
  const { queued } = answerQueues.get(sessionId)
  const entry = queued.find((known) => known.itemId === itemId)
  if (entry) change(sessionId, { queued: queued.filter((known) => known !== entry) })
  return entry?.answer
}

export function dropUnsentAnswer(sessionId: string, itemId: string) {
  change(sessionId, { unsent: answerQueues.get(sessionId).unsent.filter((entry) => entry.itemId !== itemId) })
}

const withUnsent = (unsent: readonly UnsentAnswer[], news: readonly UnsentAnswer[]) => [
  ...unsent.filter(({ itemId }) => news.every((entry) => entry.itemId !== itemId)),
  ...news,
]

interface Delivery {
  /** The questions that are still open. */
  openIds: readonly string[]
  /** Closes a question with its answer. */
  resolve: (itemId: string, answer: string) => Promise<void>
  /** Tells the agent. False when the chat cannot take it now. */
  send: (text: string, itemIds: string[]) => boolean
  errorTextOf: (error: unknown) => string
  /** Why an answer did not go when `send` refused it. */
  refusal: string
}

/** Sends answers as one message. Those that do not go are kept and said, for their questions may be gone by then. */
export async function deliverAnswers(answers: readonly QueuedAnswer[], delivery: Delivery) {
  const { openIds, resolve, send, errorTextOf, refusal } = delivery
  const resolved: QueuedAnswer[] = []
  const unsent: UnsentAnswer[] = []
  for (const entry of answers) {
    if (!openIds.includes(entry.itemId)) unsent.push({ ...entry, reason: 'closed' })
    else
      try {
        await resolve(entry.itemId, entry.answer)
        resolved.push(entry)
      } catch (error) {
        unsent.push({ ...entry, reason: 'failed', error: errorTextOf(error) })
      }
  }
  const text = resolved.map(({ question, answer }) => needsYouAnswerText(question, answer)).join('\n\n')
  const ids = resolved.map(({ itemId }) => itemId)
  if (resolved.length > 0 && !send(text, ids))
    unsent.push(...resolved.map((entry) => ({ ...entry, reason: 'failed' as const, error: refusal })))
  return unsent
}

/** Sends all answers that wait, unless some are on their way. */
export async function flushQueuedAnswers(sessionId: string, delivery: Delivery) {
  const { queued: batch, sending } = answerQueues.get(sessionId)
  if (batch.length === 0 || sending.length > 0) return
  change(sessionId, { sending: batch.map(({ itemId }) => itemId) })
  const unsent = await deliverAnswers(batch, delivery)
  const now = answerQueues.get(sessionId)
  change(sessionId, {
    queued: now.queued.filter((entry) => !batch.includes(entry)),
    sending: [],
    unsent: withUnsent(now.unsent, unsent),
  })
}

export const keepUnsent = (sessionId: string, news: readonly UnsentAnswer[]) =>
  change(sessionId, { unsent: withUnsent(answerQueues.get(sessionId).unsent, news) })
