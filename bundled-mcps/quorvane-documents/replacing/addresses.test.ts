import { expect, it } from 'vitest'
import { findLinkedAddresses, findNewTarget, isPartOfAddress } from './addresses.ts'

it.each([
  ['doesn’t allow', 'ann', 'ann@old.example'],
  ['doesn’t allow', 'old', 'ann@old.example'],
  ['allows', 'old.example', 'ann@old.example'],
  ['allows', 'old.example', 'www.old.example'],
  ['doesn’t allow', 'example', 'www.old.example'],
  ['doesn’t allow', '2026', 'http://old.example/report-2026.pdf'],
  ['doesn’t allow', 'old.example/report', 'http://old.example/report-2026.pdf'],
  ['allows', 'http://old.example/report', 'http://old.example/report/'],
  ['allows', 'See', 'See http://old.example/a'],
])('%s replacing only “%s” in the link “%s”', (verdict, words, text) => {
  const [address] = findLinkedAddresses(text, text.includes('@') ? `mailto:${text}` : 'http://old.example/')
  const from = text.indexOf(words)
  expect(isPartOfAddress({ from, to: from + words.length }, address!)).toBe(verdict !== 'allows')
})

it.each([
  ['mailto:ann@old.example', 'ann@old.example', 'mailto:bob@new.example', 'mailto:bob@new.example'],
  ['http://old.example/a', 'old.example', 'New: https://new.example/b_(c).', 'https://new.example/b_(c)'],
  ['http://old.example/a', 'http://old.example/a', 'new.example', 'http://new.example'],
  // A file name looks like a web address.
  ['http://old.example/a.pdf', 'http://old.example/a.pdf', 'a.pdf', 'unclear'],
  ['http://old.example/a.pdf', 'a.pdf', 'b.pdf', 'http://old.example/a.pdf'],
  ['mailto:a@x.example;b@x.example', 'a@x.example; b@x.example', 'c@x.example; b@x.example', 'unclear'],
  ['http://old.example/a', 'Ann’s page', 'Bob’s report.pdf', 'http://old.example/a'],
  ['http://old.example/a', 'Ann’s page', 'bob@new.example', 'unclear'],
])('if the text of a link to %s changes from "%s" to "%s", the new target is %s', (target, before, after, made) => {
  expect(findNewTarget(target, before, after) ?? 'unclear').toBe(made)
})
