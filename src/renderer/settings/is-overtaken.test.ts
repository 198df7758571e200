import { expect, test } from 'vitest'
import { isOvertaken } from './is-overtaken.ts'

test.each([
  ['Theirs', true],
  ['Opened\nhere', false],
  ['Opened\r\nhere\r\n', false],
  ['Typed\n', false],
])('whoever finds %j stored is asked before it is replaced: %j', (stored, isAsked) =>
  expect(isOvertaken(stored, 'Opened\nhere', 'Typed')).toBe(isAsked),
)
