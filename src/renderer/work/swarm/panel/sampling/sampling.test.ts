import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startTestEngine, type TestEngine } from '../../../../../../engine/test-engine.ts'
import { stubPage } from '../../../../../../engine/test-page.ts'
import { readPool } from '../../../../serving/pool/pool-client.ts'
import { saveSamplingDefaults } from './sampling-defaults.ts'
import { clampSamplingValue, sanitizeSwarmSampling } from './swarm-sampling.ts'

test('limits sampling values to their range, and removes invalid values', () => {
  expect(clampSamplingValue('temperature', 3)).toBe(2)
  expect(clampSamplingValue('repeatPenalty', 0.2)).toBe(0.5)
  expect(clampSamplingValue('topK', 12.6)).toBe(13)
  expect(clampSamplingValue('temperature', Number('abc'))).toBeUndefined()
  expect(sanitizeSwarmSampling({ temperature: '0.7', topK: 40.4, minP: null, extra: 1 })).toEqual({
    temperature: 0.7,
    topK: 40,
  })
  expect(sanitizeSwarmSampling('oops')).toEqual({})
})

let engine: TestEngine
beforeAll(async () => {
  engine = await startTestEngine()
  stubPage(() => engine.url)
})
afterAll(async () => {
  await engine.stop()
  vi.unstubAllGlobals()
})

test('keeps the devices of the pool when sampling defaults are saved', async () => {
  const pool = { devices: [{ id: 'a', model_id: 'm' }], temperature: 1 }
  await engine.order({ do: 'set', config: { swarm: pool } })
  await engine.order({ do: 'plan', method: '_marlo/unstable/config/read', error: { message: 'The file is locked.' } })
  const warning = vi.spyOn(console, 'warn').mockImplementation(() => {})
  saveSamplingDefaults({ temperature: 0.1 })
  await vi.waitFor(() => expect(warning).toHaveBeenCalled(), 20_000)
  expect(await readPool()).toEqual(pool)

  saveSamplingDefaults({ temperature: 0.4 })
  const unset = { top_p: null, top_k: null, min_p: null, repeat_penalty: null }
  await vi.waitFor(async () => expect(await readPool()).toEqual({ ...pool, temperature: 0.4, ...unset }), 20_000)
})
