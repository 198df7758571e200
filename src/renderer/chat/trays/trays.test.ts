import { beforeEach, expect, test, vi } from 'vitest'
import {
  answerQueues,
  dropUnsentAnswer,
  EMPTY_ANSWER_QUEUE,
  flushQueuedAnswers,
  queueAnswer,
  takeQueuedAnswer,
} from './answer-queue.ts'
import { reconcileFoldState } from './fold-state.ts'

const CHAT = 'chat'
const asked = (id: string) => ({ id, sessionId: CHAT, question: `Question ${id}` })
const queue = () => answerQueues.get(CHAT)

const delivery = {
  openIds: ['a', 'b', 'c'],
  resolve: vi.fn(async () => {}),
  send: vi.fn(),
}

beforeEach(() => vi.clearAllMocks())

test("sends the answers to several questions in one message, and keeps answers that can't be sent", async () => {
  for (const id of ['a', 'closed', 'b', 'c']) queueAnswer(asked(id), `Answer ${id}`)
  queueAnswer(asked('a'), 'Another')
  delivery.resolve.mockResolvedValueOnce().mockRejectedValueOnce('no')
  const flushed = flushQueuedAnswers(CHAT, delivery)
  await flushQueuedAnswers(CHAT, delivery)
  queueAnswer(asked('c'), 'Too late')
  await flushed

  expect(delivery.send.mock.calls).toEqual([
    ['Answer to your question "Question a": Another\n\nAnswer to your question "Question c": Answer c', ['a', 'c']],
  ])
  expect(queue().queued.map(({ answer }) => answer)).toEqual(['Too late'])
  expect(queue().unsent.map(({ itemId, reason, error }) => [itemId, reason, error])).toEqual([
    ['closed', 'closed', undefined],
    ['b', 'failed', 'no'],
  ])
  expect(takeQueuedAnswer(CHAT, 'c')).toBe('Too late')
  for (const id of ['closed', 'b']) dropUnsentAnswer(CHAT, id)
  expect(queue()).toBe(EMPTY_ANSWER_QUEUE)
})

test('expands only the first of several new questions', () => {
  const folded = { stackFolded: true, folded: ['old'], seen: ['old', 'gone'] }
  expect(reconcileFoldState(folded, [])).toBe(folded)
  expect(reconcileFoldState(folded, ['old', 'first', 'second'])).toEqual({
    stackFolded: false,
    folded: ['old', 'second'],
    seen: ['old', 'first', 'second'],
  })
  expect(reconcileFoldState(folded, ['old'])).toEqual({ ...folded, seen: ['old'] })
})
