// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { createStore } from '../../../stores/create-store.ts'
import { EMPTY_SWARM_RUN_VIEW, type SwarmRunView } from '../run-view.ts'
import { createRunViewSelector, type RunWatch } from './use-swarm-run.ts'

afterEach(() => void vi.useRealTimers())

const ended = (runId: string, startedAt: number): SwarmRunView => ({
  ...EMPTY_SWARM_RUN_VIEW,
  ...{ present: true, finished: true, runId, startedAt },
})

test('shows a run that started after the chat was first opened, but no older run', () => {
  vi.useFakeTimers({ now: 1000 })
  const watch = createStore<RunWatch | null>(null)
  const isShown = (run: SwarmRunView, folder = '/work') => createRunViewSelector(folder, watch)({ run }) === run
  expect(isShown(ended('older', 900))).toBe(false)
  vi.setSystemTime(5000)
  expect(isShown(ended('tides', 2000))).toBe(true)
  expect(isShown(ended('older', 900))).toBe(false)
  expect(isShown(ended('roses', 2000), '/garden')).toBe(false)
})

test('continues to show a run that was active when it was first seen', () => {
  vi.useFakeTimers({ now: 1000 })
  const watch = createStore<RunWatch | null>(null)
  const run = ended('tides', 900)
  createRunViewSelector('/work', watch)({ run: { ...run, finished: false, heartbeat: 1000 } })
  vi.setSystemTime(100_000)
  expect(createRunViewSelector('/work', watch)({ run })).toBe(run)
})
