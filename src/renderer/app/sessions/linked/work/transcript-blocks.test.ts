import { expect, it } from 'vitest'
import { createTranscriptBlockSplitter } from './transcript-blocks.ts'

const range = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, at) => ({ message_id: `${from + at}` }))

it('keeps messages in order, and in the same block when more messages are added', () => {
  const blocksOf = createTranscriptBlockSplitter()
  const first = blocksOf(range(100, 220))
  const grown = blocksOf(range(30, 300))
  expect(grown.flatMap(([, items]) => items)).toEqual(range(30, 300))
  for (const [key, items] of first) expect(new Map(grown).get(key)).toEqual(expect.arrayContaining(items))

  const mixed = [...range(30, 120), { message_id: 'late' }, ...range(125, 300).reverse()]
  expect(blocksOf(mixed).flatMap(([, items]) => items)).toEqual(mixed)
})
