import { expect, test } from 'vitest'
import { childPath, truncateMiddle } from './json-view.ts'

test('shows the path of a JSON value as in code, such as root[3] or root["a-b"]', () => {
  expect(childPath('root', '3', true)).toBe('root[3]')
  expect(childPath('root', '$a_1', false)).toBe('root.$a_1')
  expect(childPath('root', 'a-b', false)).toBe('root["a-b"]')
})

test('shortens a long JSON string in the middle', () => {
  const long = `${'a'.repeat(125)}${'b'.repeat(56)}`
  expect(truncateMiddle(long.slice(1))).toBe(JSON.stringify(long.slice(1)))
  expect(truncateMiddle(long)).toBe(`"${'a'.repeat(96)} ... ${'b'.repeat(56)}"`)
})
