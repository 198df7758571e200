import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { detectLostContact } from '../../../shared/engine-status/engine-contact.ts'
import {
  ENGINE_URL,
  RELAY_URL,
  routeReportOf,
  splitNodeOf,
  splitReportOf,
  WRITING,
} from '../../../shared/engine-status/engine-states.fixture.ts'
import type { EngineStatusRead } from '../../../shared/engine-status/engine-stats.ts'
import { type MeasuredRunsAnswer, validateMeasuredRuns } from '../../../shared/engine-status/measured-runs.ts'
import type { RemoteRouteReport } from '../../../shared/engine-status/remote-route.ts'
import type { SplitReport } from '../../../shared/engine-status/split-report.ts'
import { EnginePoller, type EnginePollerDeps } from './engine-poller.ts'

const answers = (body: object = {}): EngineStatusRead => ({ ok: true, url: '', body: { status: 'ok', ...body } })
const fails = (error: 'http' | 'timeout' | 'unreachable'): EngineStatusRead => ({
  ok: false,
  url: '',
  error,
  detail: 'no',
})
const way = { placementId: 'p', modelId: 'm', placement: { kind: 'single', nodes: ['local'] } }
const answer = validateMeasuredRuns({ way, readingByBucket: [] }) as MeasuredRunsAnswer
const running = { state: 'running', baseUrl: ENGINE_URL, modelId: 'm' } as const

function watch() {
  const world = {
    status: answers(),
    port: null as string | null,
    split: null as SplitReport | null,
    route: null as RemoteRouteReport | null,
  }
  const deps = {
    readStatus: vi.fn(async () => world.status),
    readServing: vi.fn(async () => ({ ok: false, detail: 'no list' }) as const),
    readMeasured: vi.fn(async () => [{ ok: true, answer } as const]),
    configBaseUrl: async () => world.port,
    distributedRun: () => world.split,
    remoteRoute: () => world.route,
    swarmRuns: () => [],
    onSnapshot: vi.fn(),
    onError: vi.fn(),
    schedule: (action, ms) => {
      const timer = setTimeout(action, ms)
      return () => clearTimeout(timer)
    },
    intervalMs: 2000,
    now: () => Date.now(),
  } satisfies EnginePollerDeps
  const poller = new EnginePoller(deps)
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms)
    return poller.current()
  }
  return { world, deps, poller, after }
}

const isAsleep = () => vi.getTimerCount() === 0

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  [
    'as unknown if its port isn’t known',
    { state: 'stopped' },
    null,
    { mode: 'unknown', statusDetail: 'Vesk names no port for the MLX engine yet' },
    true,
  ],
  [
    'as failed if the page reports a failure',
    { state: 'failed', lastError: '/relay/key' },
    null,
    { mode: 'failed', failedError: '/relay/…' },
    true,
  ],
  [
    'as off if the page reports that the engine was stopped',
    { state: 'stopped', modelId: 'm' },
    ENGINE_URL,
    { mode: 'off', modelId: null, statusDetail: 'unreachable: no' },
    true,
  ],
  [
    'as loading while the page reports that a model is being loaded',
    { state: 'mounting', modelId: 'm' },
    ENGINE_URL,
    { mode: 'mounting', modelId: 'm' },
    false,
  ],
] as const)('shows an engine that doesn’t respond %s', async (_how, report, port, snapshot, sleeps) => {
  const { world, poller, after } = watch()
  Object.assign(world, { port, status: fails('unreachable') })
  poller.reportFromRenderer(report)
  expect(await after(0)).toMatchObject(snapshot)
  expect(isAsleep()).toBe(sleeps)
})

test('doesn’t ask a leftover process on the engine’s port for its status', async () => {
  const { world, deps, poller, after } = watch()
  world.port = ENGINE_URL
  poller.reportFromRenderer({ state: 'stopped', leftoverBaseUrl: ENGINE_URL })
  expect((await after(0)).mode).toBe('off')
  expect(deps.readStatus).not.toHaveBeenCalled()
})

test('keeps the last status after a timeout, and recovers from invalid responses', async () => {
  const { world, deps, poller, after } = watch()
  world.status = answers({ requests: [WRITING], model: 'served' })
  poller.reportFromRenderer(running)
  const good = await after(0)
  expect(good).toMatchObject({ mode: 'running', modelId: 'served', serving: { unattributed: 1, error: 'no list' } })
  world.status = fails('timeout')
  expect(await after(2000)).toEqual({ ...good, statusDetail: 'timeout: no' })
  for (const status of [fails('http'), answers({ status: 7 }), fails('timeout')]) {
    world.status = status
    expect((await after(2000)).mode).toBe('unknown')
  }
  deps.onSnapshot.mockImplementationOnce(() => {
    throw new Error('The tray broke.')
  })
  await after(2000)
  world.status = answers()
  expect(await after(2000)).toMatchObject({ mode: 'running', statusDetail: null })
  expect(deps.readServing).toHaveBeenCalledOnce()
  poller.stop()
  expect(isAsleep()).toBe(true)
})

test('applies a report from the page, or stops, even while a status is being read', async () => {
  const { deps, poller, after } = watch()
  poller.wake()
  poller.reportFromRenderer(running)
  expect((await after(0)).mode).toBe('running')
  expect(deps.onSnapshot).toHaveBeenCalledTimes(2)
  poller.wake()
  poller.stop()
  await after(0)
  expect(isAsleep()).toBe(true)
})

test('reads the measured speeds again only after a request has finished', async () => {
  const { world, deps, poller, after } = watch()
  poller.reportFromRenderer(running)
  expect((await after(10_000)).measured.kind).toBe('read')
  expect(deps.readMeasured).toHaveBeenCalledTimes(2)
  world.status = answers({ total_requests_processed: 1 })
  await after(10_000)
  expect(deps.readMeasured).toHaveBeenCalledTimes(4)
})

test('waits longer for a silent Mac that once came back after a long silence', async () => {
  const { world, poller, after } = watch()
  const silence = async (ms: number) => {
    world.status = fails('unreachable')
    const { contact } = await after(ms + 2000)
    world.status = answers()
    return { gone: detectLostContact(contact)?.because, comebacks: (await after(2000)).contact?.comebacks }
  }
  world.route = routeReportOf('ready')
  poller.wake()
  expect((await after(0)).baseUrl).toBe(RELAY_URL.replace('s3cret', '…'))
  expect(await silence(80_000)).toEqual({ gone: 'silent', comebacks: 0 })
  expect(await silence(30_000)).toEqual({ gone: undefined, comebacks: 1 })
  expect(await silence(80_000)).toEqual({ gone: undefined, comebacks: 2 })
  world.route = routeReportOf('reconnecting', 'Studio quit Vesk')
  expect(await silence(0)).toEqual({ gone: 'said-quit', comebacks: 2 })
})

test('shows the model that is split across Macs rather than the one on another Mac', async () => {
  const { world, deps, poller, after } = watch()
  const nodes = [splitNodeOf('A', 'loading'), splitNodeOf('B', 'loading', { startWord: 'makingRoom' })]
  Object.assign(world, {
    route: { ...routeReportOf('ready'), baseUrl: null },
    split: splitReportOf('starting', { nodes }),
  })
  poller.wake()
  expect(await after(0)).toMatchObject({
    mode: 'mounting',
    startPhase: 'makingRoom',
    statusDetail: 'the split is starting (A loading, B makingRoom) — rank 0 is read once Vesk says it is ready',
  })
  expect(deps.readStatus).not.toHaveBeenCalled()
  Object.assign(world, { split: splitReportOf('ready'), status: fails('http') })
  expect((await after(2000)).mode).toBe('unknown')
  world.status = answers()
  expect(await after(2000)).toMatchObject({ engine: 'distributed', mode: 'running' })
  world.split = null
  expect(await after(2000)).toMatchObject({ engine: 'remote', mode: 'unknown' })
  expect(isAsleep()).toBe(true)
})
