import { expect, it } from 'vitest'
import { isLocalProviderName } from './provider-names.ts'

it.each([
  ['Local', true],
  ['vexel', true],
  ['custom_lmstudio', true],
  ['ollama', true],
  ['ollama_cloud', false],
  ['openai', false],
])('recognizes whether the provider "%s" runs on the user\'s own machines', (name, isLocal) => {
  expect(isLocalProviderName(name)).toBe(isLocal)
})
