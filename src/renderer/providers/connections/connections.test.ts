import { expect, it } from 'vitest'
import { providerConnectionState, providerKindOf } from '../../engine-client/providers/connection-state.ts'
import type { ProviderEntry } from '../../engine-client/providers/provider-entry.ts'
import { findConnectionHelp } from './connection-help.tsx'

it.each([
  [
    'provider as failed if its last check failed',
    { connection_error: 'No', local_server_not_running: 'http://localhost:1', connection_checked: true },
    'failed',
  ],
  [
    'local provider as not running if its server is off',
    { local_server_not_running: 'http://localhost:1', connection_checked: true },
    'not-running',
  ],
  ['provider as connected if its check passed', { connection_checked: true }, 'connected'],
  ['provider with a saved key as unchecked before its first check', { credentials_saved: true }, 'unchecked'],
  ['custom endpoint as unchecked before its first check', { name: 'mine', provider_type: 'Custom' }, 'unchecked'],
  [
    'cloud provider that was added from a template as not set up without a key',
    { name: 'custom_deepseek', provider_type: 'Custom' },
    'not-set-up',
  ],
])('shows a %s', (_, provider, state) => {
  expect(providerConnectionState({ name: 'openai', provider_type: 'Builtin', ...provider } as ProviderEntry)).toBe(
    state,
  )
})

it('lists custom endpoints and cloud providers separately, and leaves out all other providers', () => {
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
  ['xAI did not allow this (403): The free tier of the model is used up.', 'model'],
])('suggests help about the $1 for the error $0', (error, help) => expect(findConnectionHelp(error)).toBe(help))

it.each([
  'Nothing is running at http://localhost:1 yet. Start the local server, then try again.',
  'Shed rejected the request (400): No project.',
  'Something else',
])('suggests no help for the error “%s”', (error) => expect(findConnectionHelp(error)).toBeNull())
