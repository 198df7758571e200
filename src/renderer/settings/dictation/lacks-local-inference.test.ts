import { expect, it, vi } from 'vitest'
import { lacksLocalInference } from './lacks-local-inference.ts'

const getInitializeResponse = vi.hoisted(() => vi.fn())
vi.mock('../../engine-client/connection/engine-connection.ts', () => ({ getInitializeResponse }))

const answer = (marlo: object) => async () => ({ vevevCapabilities: { _meta: { marlo } } })

it.each([
  ['detects that the engine supports local models', answer({ localInference: {} }), false],
  ["detects that the engine doesn't support local models", answer({}), true],
  [
    'assumes that local models are supported if the engine does not respond',
    () => Promise.reject(new Error('Not now.')),
    false,
  ],
])('%s', async (_case, initialize, lacksIt) => {
  getInitializeResponse.mockImplementation(initialize)
  expect(await lacksLocalInference()).toBe(lacksIt)
})
