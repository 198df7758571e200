import { expect, test } from 'vitest'
import { hasHiddenCharacters, withoutHiddenCharacters } from './hidden-characters.ts'

test.each([
  ['tags', 'a\u{E0041}\u{E007F}b', 'ab'],
  ['a turned direction', 'a\u202Eb\u2069', 'ab'],
  ['characters without width', 'a\u200B\u2060\uFEFF\u3164b', 'ab'],
  ['bytes written as selectors', '\u26A0\uFE0F\uFE0F\uFE01\u{E0158}a\uFE0F', '\u26A0\uFE0Fa'],
  ['the halves of a tag', 'a\uDB40\u200B\uDC41b\u{1F331}', 'ab\u{1F331}'],
  ['emoji and accents', '\u26A0\uFE0F 1\uFE0F\u20E3 e\u0301\n', '\u26A0\uFE0F 1\uFE0F\u20E3 e\u0301\n'],
])('a text with %s', (_, text, seen) => {
  expect(withoutHiddenCharacters({ [text]: text })).toEqual({ [seen]: seen })
  expect(hasHiddenCharacters({ text })).toBe(text !== seen)
})
