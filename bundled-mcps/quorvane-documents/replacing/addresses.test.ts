import { expect, it } from 'vitest'
import { findLinkedAddresses, findNewTarget, isPartOfAddress } from './addresses.ts'

it.each([
  ['ann@old.example', 'ann', true],
  ['ann@old.example', 'old', true],
  ['ann@old.example', 'old.example', false],
  ['www.old.example', 'old.example', false],
  ['www.old.example', 'example', true],
  ['http://old.example/report-2026.pdf', '2026', true],
  ['http://old.example/report-2026.pdf', 'old.example/report', true],
  ['http://old.example/report/', 'http://old.example/report', false],
  ['See http://old.example/a', 'See', false],
])('in a link to %s, tells whether %s is only a part of the address', (text, words, isPart) => {
  const [address] = findLinkedAddresses(text, text.includes('@') ? `mailto:${text}` : 'http://old.example/')
  const from = text.indexOf(words)
  expect(isPartOfAddress({ from, to: from + words.length }, address!)).toBe(isPart)
})

it.each([
  ['mailto:ann@old.example', 'ann@old.example', 'mailto:bob@new.example', 'mailto:bob@new.example'],
  ['http://old.example/a', 'old.example', 'New: https://new.example/b_(c).', 'https://new.example/b_(c)'],
  ['http://old.example/a', 'http://old.example/a', 'new.example', 'http://new.example'],
  // A file name looks like a web address.
  ['http://old.example/a.pdf', 'http://old.example/a.pdf', 'a.pdf', undefined],
  ['http://old.example/a.pdf', 'a.pdf', 'b.pdf', 'http://old.example/a.pdf'],
  ['mailto:a@x.example;b@x.example', 'a@x.example; b@x.example', 'c@x.example; b@x.example', undefined],
  ['http://old.example/a', 'Ann’s page', 'Bob’s report.pdf', 'http://old.example/a'],
  ['http://old.example/a', 'Ann’s page', 'bob@new.example', undefined],
])('if the text of a link to %s changes from "%s" to "%s", finds the target %s', (target, before, after, made) => {
  expect(findNewTarget(target, before, after)).toBe(made)
})
