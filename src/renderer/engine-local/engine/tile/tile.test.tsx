import { renderToStaticMarkup } from 'react-dom/server'
import { createIntl, RawIntlProvider } from 'react-intl'
import { expect, test, vi } from 'vitest'
import {
  ENGINE_STATES,
  LEAVING,
  MODEL,
  READING,
  statsOf,
  WAITING,
  WRITING,
} from '../../../../shared/engine-status/engine-states.fixture.ts'
import { BYTES_PER_GIB as GIB } from '../../../../shared/figures/memory.ts'
import { describeEngineState } from './describe-engine-state.ts'
import { EngineStateBadge, type EngineTileInput } from './engine-state-badge.tsx'
import { estimateMountFill, summarizeMountCost, updateMountWatch } from './mount-figures.ts'

vi.mock('../live/use-current-placement-speed.ts', () => ({ useCurrentPlacementSpeed: () => ({ kind: 'pending' }) }))
vi.mock('../../../engine-client/activity/use-session-label.ts', () => ({ useSessionLabelsVersion: () => 0 }))

const intl = createIntl({ locale: 'en', defaultLocale: 'en' })

const UNKNOWN: EngineTileInput = {
  ...{ state: null, stoppedBy: null, unreachable: false, modelId: MODEL, load: null, mount: null, cost: null },
  ...{ failedError: null, live: null, history: [], serving: null, distributed: null, remote: null, swap: null },
  modeLabel: '',
}

function inputOf(name: string): EngineTileInput {
  const { status, splitStatus, routeStatus, snapshot, swap } = ENGINE_STATES.find((state) => state.name === name)!
  const live = snapshot.stats && { ok: true as const, stats: snapshot.stats }
  return { ...UNKNOWN, state: status.state, distributed: splitStatus, remote: routeStatus, live, swap }
}

const textOf = (input: Partial<EngineTileInput>) =>
  renderToStaticMarkup(
    <RawIntlProvider value={intl}>
      <EngineStateBadge {...UNKNOWN} {...input} />
    </RawIntlProvider>,
  )
    .replace(/<[^>]+>/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()

test.each(ENGINE_STATES)('shows the state $label in the same color as other views', ({ name, phase, routeStatus }) => {
  // While reconnecting to another Mac, the tile shows "loading". Other views already treat that Mac as gone, but the tile
  // doesn't have that information.
  const expected = routeStatus?.state === 'reconnecting' ? 'loading' : phase
  expect(describeEngineState(intl, inputOf(name)).phase).toBe(expected)
  expect(textOf(inputOf(name))).not.toMatch(/s3cret|undefined|NaN|null/)
})

const running = (...requests: object[]) => ({ state: 'running', live: { ok: true as const, stats: statsOf(requests) } })
const swapTo = (modelId: string) => ({ target: { id: 'n', name: 'Writer', modelId, way: 'single' as const } })
const load = { phase: 'loading', residentBytes: 9 * GIB, weightsBytes: 8 * GIB, preparing: null }
const cost = summarizeMountCost({
  verdict: 'block',
  needBytes: 40 * GIB,
  budgetBytes: 30 * GIB,
  availableBytes: 36 * GIB,
})
const starting = inputOf('split starting').distributed!

test.each<[string, Partial<EngineTileInput>, string | RegExp]>([
  ['that the engine is being checked until its state is known', {}, /^Checking$/],
  [
    'that the engine is unreachable if its status cannot be read',
    { unreachable: true },
    'Unreachable The engine status could not be read.',
  ],
  [
    'that the engine was stopped outside Vesk',
    { state: 'stopped', stoppedBy: 'outside' },
    'Stopped outside Vesk Pick a model to see what mounting it costs.',
  ],
  [
    'how much memory a model needs before it is loaded',
    { state: 'stopped', cost },
    '40.0 GB to mount Needs 10.0 GB more free memory 36.0 GB available',
  ],
  [
    'how much of a model is loaded',
    { state: 'stopped', cost, load },
    /^Mounting 8.0 GB of weights Loading weights 8.0 of 8.0 GB$/,
  ],
  [
    'the switch to another model instead of the last failure',
    { state: 'failed', swap: swapTo('maker/Other') },
    /^Swapping to Writer$/,
  ],
  [
    'the failure if the engine tried to switch to the model that failed',
    { state: 'failed', swap: swapTo(MODEL.toUpperCase()), failedError: 'No memory' },
    'Failed No memory',
  ],
  [
    'that this Mac is loading its part of another Mac’s split model',
    { ...inputOf('hosting loading'), action: 'Stop' },
    /^Loading rank 1 for Studio .* serves the rank\.$/,
  ],
  [
    'which Mac of a split model is freeing memory',
    { distributed: { ...starting, makingRoom: ['Studio'] } },
    /Book Loading Studio Making room$/,
  ],
  [
    'that a split model accepts no requests',
    { ...inputOf('split held'), live: null },
    /^Serving .* not measured Admission closed/,
  ],
  [
    'the speed of a running request, and the queued requests',
    running(WAITING, WRITING),
    /^Writing 35.2 tok\/s writing .*Writing · 350 tokens 12s · 35.2 tok\/s Queued · 40 tokens$/,
  ],
  [
    'how much of a queued prompt is cached',
    running({ ...WAITING, prompt_tokens: 12_345, cached_tokens: 4000 }),
    'Queued · 12.3K tokens · 4K from cache',
  ],
  [
    'how much of a prompt has been read',
    running(READING),
    /Reading prompt · 12K tokens 89% · 8s 9.5K .* only the new part is read again/,
  ],
  [
    'that the engine itself stopped a request',
    running({ ...LEAVING, stopped: { reason: 'text_cycle' } }),
    /^Stopped · leaving .* stopped 3s ago Stopped by the engine/,
  ],
  [
    'that a stopped request is still finishing',
    running({ ...LEAVING, stopped_after_s: 20 }),
    /Stopped · leaving · 800 tokens 12s$/,
  ],
  [
    'requests from other apps, and running swarm runs',
    { ...running(), serving: { clients: [], unattributed: 3, swarmRuns: ['Harbor'], error: null } },
    'Serving 3 requests from another app Swarm run live: Harbor',
  ],
  [
    'that the speeds of another Mac cannot be read',
    { ...inputOf('remote idle'), live: { ok: false, detail: 'unreachable: no' } },
    'Rates unavailable over Quorvane Link',
  ],
])('shows %s', (_, input, words) => expect(textOf(input)).toMatch(words))

test('estimates how much of a model is loaded only if the start was observed', () => {
  const watch = updateMountWatch(updateMountWatch(null, MODEL, 35, 40), MODEL, 50, 40)
  expect(estimateMountFill(watch, 38, 24 * GIB)).toEqual({ modelGb: 24, claimedGb: 12, fraction: 0.5 })
  expect(estimateMountFill(updateMountWatch(watch, 'maker/Other', 35, null), 20, 24 * GIB)?.fraction).toBeNull()
  expect(estimateMountFill(watch, 38, null)).toBeNull()
})
