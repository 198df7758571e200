import { expect, test } from 'vitest'
import { errorDetailText } from './error-detail.ts'
import { errorText } from './error-text.ts'

const circular: Record<string, unknown> = {}
circular.self = circular

test.each([
  [{ data: ' ', message: 'x' }, undefined, 'x'],
  [{ data: ' a reason\n', message: 'x' }, undefined, ' a reason\n'],
  [new Error('broken'), 'fallback', 'broken'],
  ['plain', undefined, 'plain'],
  [undefined, 'Unknown error', 'Unknown error'],
  [null, undefined, 'null'],
])('shows the error %o with the message $2', (value, fallback, expected) => {
  expect(errorText(value, fallback)).toBe(expected)
})

test.each([
  [Object.assign(new TypeError('broken'), { stack: undefined }), 'TypeError: broken'],
  [Object.assign(new Error('broken'), { stack: 'at home' }), 'Error: broken\nat home'],
  [{ code: 7 }, '{\n  "code": 7\n}'],
  [circular, '[object Object]'],
  [undefined, 'undefined'],
])('shows the details of %o as %j', (value, expected) => {
  expect(errorDetailText(value)).toBe(expected)
})
