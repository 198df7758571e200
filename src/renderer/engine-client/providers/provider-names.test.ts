import { expect, it } from 'vitest'
import { isLocalProviderName } from './provider-names.ts'

it.each(['Local', 'vexel', 'custom_lmstudio', 'ollama'])(
  'recognizes that the provider "%s" runs on the user\'s own machines',
  (name) => expect(isLocalProviderName(name)).toBe(true),
)

it.each(['ollama_cloud', 'openai'])('recognizes that the provider "%s" runs in the cloud', (name) =>
  expect(isLocalProviderName(name)).toBe(false),
)
