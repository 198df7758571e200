import { expect, it } from 'vitest'
import { withEntries, withUnread } from './documents.ts'

const [bob, ann, both] = ['Answer: May I write to Bob?', 'Answer: To Ann?', 'Answer: Which?\n1. This\n2. That']

it('takes back its own entries alone from the list of what is pending', () => {
  const old = `# Pending — things only the human can clear\n\n- ${bob}\n  Yes, do!\n- ${ann} No.\n- ${both}\n\nBuy milk`
  const entries = (...open: string[]) => [bob, ann, both].map((text) => ({ text, isOpen: open.includes(text) }))
  const first = withEntries(old, entries(bob, ann, both))
  expect(first).toMatch(/human can clear\n\nAnswer in Vesk\. .*\n\n- Answer: May I write to Bob\?\n {2}Yes, do!\n/)
  expect(first).toContain(`\n- ${ann} No.\n- ${both}\n\nBuy milk\n- ${ann}\n`)
  expect(withEntries(first, entries(bob, ann, both))).toBe(first)
  const last = withEntries(first, entries())
  expect(last).toMatch(/read it\.\n\n {2}Yes, do!\n- Answer: To Ann\? No\.\n\nBuy milk\n$/)
  expect(withEntries('', entries(bob))).toBe(withEntries('# Pending — things only the human can clear\n', entries(bob)))
})

it.each([
  ['nothing', '# Bob\nWaits.\n', '# Bob\nWrote.\n'],
  [
    'a paragraph under a heading',
    '# Bob\n\nIs away.\n\nUntil May.\nWaits.\n',
    '# Bob\n\nIs away.\n\nUntil May.\nWrote.\n',
  ],
  ['a line at the end', '# Bob\nWaits.\nIs away.\n', '# Bob\nIs away.\nWrote.\n'],
  ['a line at the top', 'Mind the cat\n# Bob\nWaits.\n', 'Mind the cat\n# Bob\nWrote.\n'],
  ['what it has written itself', '# Bob\nWrote.\n', '# Bob\nWrote.\n'],
])('keeps in a text that was read before: %s', (_case, now, expected) => {
  expect(withUnread('# Bob\nWrote.\n', '# Bob\nWaits.\n', now)).toBe(expected)
})
