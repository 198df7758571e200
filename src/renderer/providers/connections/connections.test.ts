import { expect, it } from 'vitest'
import { providerConnectionState, providerKindOf } from '../../engine/providers/connection-state.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { findConnectionHelp } from './connection-help.tsx'

it.each([
  [{ connection_error: 'No', local_server_not_running: 'http://localhost:1', connection_checked: true }, 'failed'],
  [{ local_server_not_running: 'http://localhost:1', connection_checked: true }, 'not-running'],
  [{ connection_checked: true }, 'connected'],
  [{ credentials_saved: true }, 'unchecked'],
  [{ name: 'mine', provider_type: 'Custom' }, 'unchecked'],
  [{ name: 'custom_deepseek', provider_type: 'Custom' }, 'not-set-up'],
])('the connection of %j is %s', (provider, state) => {
  expect(providerConnectionState({ name: 'openai', provider_type: 'Builtin', ...provider } as ProviderEntry)).toBe(
    state,
  )
})

it('distinguishes custom endpoints from cloud providers, and excludes all other providers', () => {
  const kind = (name: string, provider_type: string) => providerKindOf({ name, provider_type } as ProviderEntry)
  expect([kind('mine', 'Custom'), kind('custom_deepseek', 'Custom'), kind('swarm', 'Builtin')]).toEqual([
    'endpoint',
    'cloud',
    null,
  ])
})

it.each([
  ['The key wasn’t accepted (401).', 'key'],
  ['Incorrect API key provided: sk-…', 'key'],
  ['connect ECONNREFUSED 10.0.0.7:8000', 'address'],
  ['The server didn’t respond.', 'address'],
  ['Vesk can’t reach that address.', 'address'],
  ['Studio could not be reached', 'address'],
  ['The model `gpt-9` does not exist or you do not have access to it.', 'model'],
  ['429 You exceeded your current quota', 'limit'],
  ['Nothing is running at http://localhost:1 yet. Start the local server, then try again.', null],
  ['xAI did not allow this (403): The free tier of the model is used up.', 'model'],
  ['Shed rejected the request (400): No project.', null],
  ['Something else', null],
])('suggests the help $1 for the error $0', (error, help) => expect(findConnectionHelp(error)).toBe(help))
