import { expect, it } from 'vitest'
import { splitIntoBlocks } from './long-text.tsx'

it('splits a text between lines, but never right after a blank line', () => {
  const text = 'a\n\n\nb\nc\nd'
  const blocks = splitIntoBlocks(text, 2)
  expect(blocks.join('\n')).toBe(text)
  expect(blocks).toEqual(['a\n\n\nb', 'c\nd'])
})
