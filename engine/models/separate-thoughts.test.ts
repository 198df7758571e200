import { expect, test } from 'vitest'
import type { Piece } from './model-request.ts'
import { separateThoughts } from './separate-thoughts.ts'

type Habit = Parameters<typeof separateThoughts>[1]

async function read(text: string, size: number, habit?: Habit, reason?: string) {
  async function* answer(): AsyncGenerator<Piece> {
    for (let at = 0; at < text.length; at += size) yield { type: 'text', text: text.slice(at, at + size) }
    yield { type: 'end', reason }
  }
  const heard = { text: '', thought: '' }
  for await (const piece of separateThoughts(answer(), habit))
    if (piece.type === 'text' || piece.type === 'thought') heard[piece.type] += piece.text
  return [heard.thought.trim(), heard.text.trim()]
}

test.each([
  ['separates thoughts from the text', '<think>\nIs 1 < 2? Yes.\n</think>\n\nYes.', 'Is 1 < 2? Yes.', 'Yes.'],
  ['removes an end tag without thoughts', '</think>\n\nYes.', '', 'Yes.'],
  [
    'keeps the tags of thoughts in a code block',
    'A template:\n\n```\n<think>\nHm.\n</think>\n```',
    '',
    'A template:\n\n```\n<think>\nHm.\n</think>\n```',
  ],
  ['keeps a quoted tag', 'The mark `</think>` ends them.', '', 'The mark `</think>` ends them.'],
])('%s, however the stream is split', async (_rule, answer, thoughts, text) => {
  for (const size of [1, 5, 1000]) expect(await read(answer, size)).toEqual([thoughts, text])
})

test.each([1, 5, 1000])('learns from one response that thoughts have no start tag (chunks of %d)', async (size) => {
  const habit = {}
  const answer = 'A greeting.\n</think>\n\nHello!'
  // If there is no text before the closing tag, the response doesn't show that the server omits the opening tag.
  expect(await read('</think>\n\nHi!', size, habit)).toEqual(['', 'Hi!'])
  expect(await read(answer, size, habit)).toEqual(['', 'A greeting.\n\n\nHello!'])
  for (let n = 0; n < 2; n++) expect(await read(answer, size, habit)).toEqual(['A greeting.', 'Hello!'])
  expect(await read('A long greet', size, habit, 'length')).toEqual(['A long greet', ''])
  expect((await read('Not this time.', size, habit))[1]).toBe('Not this time.')
  expect(await read('Hello!', size, habit)).toEqual(['', 'Hello!'])
})
