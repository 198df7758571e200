import { expect, test } from 'vitest'
import { hasHiddenCharacters, withoutHiddenCharacters } from './hidden-characters.ts'

test.each([
  ['removes invisible tag characters', 'a\u{E0041}\u{E007F}b', 'ab'],
  ['removes characters that reverse the text direction', 'a\u202Eb\u2069', 'ab'],
  ['removes characters without a width', 'a\u200B\u2060\uFEFF\u3164\uFFFCb', 'ab'],
  ['removes variation selectors that could hide data', '\u26A0\uFE0F\uFE0F\uFE01\u{E0158}a\uFE0F', '\u26A0\uFE0Fa'],
  ['removes the halves of an invisible character that was split', 'a\uDB40\u200B\uDC41b\u{1F331}', 'ab\u{1F331}'],
  ['removes joiners between letters that don’t use them', 'a\u200Db\u200C\u0627\u200C\u0628', 'ab\u0627\u0628'],
  ['removes repeated joiners', '\u0915\u094D\u200D\u200C\u200D\u0937', '\u0915\u094D\u200D\u0937'],
  ['removes joiners between emoji that don’t combine', '\u{1F331}\u200D\u{1F331}1\uFE0F', '\u{1F331}\u{1F331}1'],
  ['keeps joiners in Hindi, Bengali and Persian', 'क्‍ष र‍्या می‌خواهم ه‍.ش', 'क्‍ष र‍्या می‌خواهم ه‍.ش'],
  ['keeps combined emoji that lack variation selectors', '👩🏽‍⚕ ❤‍🔥 🏳‍🌈 🏃‍♀‍➡', '👩🏽‍⚕ ❤‍🔥 🏳‍🌈 🏃‍♀‍➡'],
  ['keeps combined emoji', '👩‍💻 ❤️‍🔥 🏴󠁧󠁢󠁳󠁣󠁴󠁿 ↩︎', '👩‍💻 ❤️‍🔥 🏴󠁧󠁢󠁳󠁣󠁴󠁿 ↩︎'],
  ['keeps emoji and accents', '\u26A0\uFE0F 1\uFE0F\u20E3 e\u0301\n', '\u26A0\uFE0F 1\uFE0F\u20E3 e\u0301\n'],
])('%s', (_, text, seen) => {
  expect(withoutHiddenCharacters({ [text]: text })).toEqual({ [seen]: seen })
  expect(hasHiddenCharacters({ text })).toBe(text !== seen)
})
