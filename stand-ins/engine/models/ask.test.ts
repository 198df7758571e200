import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Reply, startCompatibleServer } from '../compatible-server.ts'
import { ask } from './ask.ts'
import type { Endpoint } from './endpoint.ts'
import { openai } from './openai.ts'
import type { Piece } from './question.ts'

let server: Awaited<ReturnType<typeof startCompatibleServer>>
let reply: Reply
beforeAll(async () => {
  server = await startCompatibleServer(() => reply)
})
afterAll(() => server.stop())

/** The words, the calls and what is kept beside them. */
async function answerTo(pieces: Reply['pieces'], pauseMs?: number) {
  reply = { pieces, pauseMs }
  const endpoint = {
    name: 'Box',
    dialect: openai,
    questions: `${server.url}/v1/chat/completions`,
    secrets: [],
    isStreaming: true,
  } as unknown as Endpoint
  const question = { model: 'tiny', system: '', messages: [], tools: [] }
  const read: Piece[] = []
  for await (const piece of ask(endpoint, question, { signal: new AbortController().signal })) read.push(piece)
  const calls: { name?: string; input: string }[] = []
  for (const piece of read)
    if (piece.type === 'call') {
      const { name, input = '' } = calls[piece.index] ?? {}
      calls[piece.index] = { name: name || piece.name, input: input + (piece.input ?? '') }
    }
  const text = read.flatMap((piece) => (piece.type === 'text' ? [piece.text] : [])).join('')
  return { text, calls, kept: read.findLast((piece) => piece.type === 'kept')?.value }
}

const delta = (part: object, finish_reason: string | null = null) => ({ choices: [{ delta: part, finish_reason }] })
const end = [delta({}, 'stop'), '[DONE]']
const call = (name: string | undefined, given: unknown, more: object = {}) => ({
  function: { name, arguments: given },
  ...more,
})
const calling = (...tool_calls: object[]) => delta({ tool_calls })

it.each<[string, object[]]>([
  [
    'as most do',
    [
      calling(call('look', '', { index: 0, id: 'a', type: 'function' })),
      calling(call(undefined, '{"at":', { index: 0 })),
      calling(call(undefined, '1}', { index: 0 })),
      calling(call('look', '', { index: 1, id: 'b', type: 'function' })),
      calling(call(undefined, '{"at":2}', { index: 1 })),
    ],
  ],
  [
    'each whole, and with the same number',
    [
      calling(call('look', '{"at":1}', { index: 0, id: 'a' })),
      calling(call('look', '{"at":2}', { index: 0, id: 'b' })),
    ],
  ],
  ['each whole, with neither number nor id', [calling(call('look', { at: 1 })), calling(call('look', { at: 2 }))]],
  ['all in one piece', [calling(call('look', '{"at":1}'), call('look', '{"at":2}'))]],
  [
    'without a number, and with an id for each piece',
    [
      calling(call('look', '{"at"', { id: 'a' })),
      calling(call('', ':1}', { id: 'b' })),
      calling(call('look', '{"at"', { id: 'c' })),
      calling(call('', ':2}', { id: 'd' })),
    ],
  ],
  [
    'with the name in each piece',
    [
      calling(call('look', '{"at"', { index: 0, id: 'a' })),
      calling(call('look', ':1}', { index: 0, id: 'a' })),
      calling(call('look', '', { index: 0, id: 'a' })),
      calling(call('look', '{"at":2}', { index: 1, id: 'b' })),
    ],
  ],
])('tells the calls of an answer apart: %s', async (_how, pieces) => {
  const { calls } = await answerTo([...pieces, ...end])
  expect(calls).toEqual([
    { name: 'look', input: '{"at":1}' },
    { name: 'look', input: '{"at":2}' },
  ])
})

it('waits for no server that has answered and keeps the connection open', async () => {
  expect((await answerTo([delta({ content: 'Fine.' }, 'stop')], 60_000)).text).toBe('Fine.')
})

it('keeps what belongs to a call beside it', async () => {
  const signed = (thought_signature: string) => ({
    index: 0,
    id: thought_signature,
    extra_content: { thought_signature },
  })
  const { kept } = await answerTo([
    calling(call('look', '{}', signed('a'))),
    calling(call('look', '{}', signed('b'))),
    ...end,
  ])
  expect(kept).toEqual([{ thought_signature: 'a' }, { thought_signature: 'b' }])
})

it.each<[string, (object | string)[], boolean]>([
  ['with a reason', [delta({}, 'stop')], true],
  ['with the last word of the stream alone', ['[DONE]'], true],
  ['without a word', [], false],
  ['with a fault of the server', [delta({}, 'insufficient_system_resource'), '[DONE]'], false],
  ['with a reason that is none', [delta({}, '')], false],
])('takes an answer for whole that ends %s: %j', async (_how, pieces, isWhole) => {
  const answer = answerTo([delta({ content: 'Fine.' }), ...pieces])
  if (isWhole) expect((await answer).text).toBe('Fine.')
  else await expect(answer).rejects.toThrow(/broke off|failed while it answered/)
})
