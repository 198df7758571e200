import { expect, test, vi } from 'vitest'
import { statsOf } from '../../../../shared/engine-status/engine-states.fixture.ts'
import type { LiveEngineStatus } from '../../../serving/stage/live-engine-status.ts'
import { type AnsweringEngine, createLiveStatusReader } from './live-reader.ts'

const waiting = vi.hoisted(() => [] as ((status: LiveEngineStatus) => void)[])
vi.mock('../../../serving/stage/live-engine-status.ts', () => ({
  readLiveEngineStatus: () => new Promise((answer) => waiting.push(answer)),
}))
vi.mock('../../../serving/interrupt-guard/engine-activity.ts', () => ({ readEngineActivity: async () => null }))

const engineWith = (modelId: string): AnsweringEngine => ({
  engine: 'single',
  key: modelId,
  modelId,
  baseUrl: 'http://e',
})
const answer = (uptime_s: number) => waiting.shift()!({ ok: true, stats: statsOf([], { uptime_s }) })

test('keeps only the measurements of the current run of the current model', async () => {
  const { store, read } = createLiveStatusReader()
  const uptimesAfter = async (...uptimes: number[]) => {
    for (const uptime of uptimes) await Promise.all([read(engineWith('a')), answer(uptime)])
    return store.get().history.map(({ uptimeS }) => uptimeS)
  }
  expect(await uptimesAfter(498, 500, 500)).toEqual([498, 500])
  expect(await uptimesAfter(20)).toEqual([20])
  expect(await uptimesAfter(...Array.from({ length: 70 }, (_, at) => 21 + at))).toHaveLength(60)

  const late = read(engineWith('a'))
  await read(engineWith('b'))
  expect(waiting).toHaveLength(1)
  answer(100)
  await late
  expect(store.get()).toMatchObject({ live: null, history: [] })

  await read({ ...engineWith('b'), baseUrl: null })
  expect(store.get().live).toEqual({ ok: false, detail: 'the running engine reported no base URL' })
})
