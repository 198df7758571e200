import { describe, expect, test } from 'vitest'
import { attributeRequestsToClients, type ServingRow } from '../engine-status/engine-serving.ts'
import type { EngineSnapshot } from '../engine-status/engine-snapshot.ts'
import {
  ENGINE_STATES,
  MODEL,
  READING,
  RELAY_URL,
  routeReportOf,
  runningWith,
  snapshotOf,
  splitNodeOf,
  splitReportOf,
  WRITING,
} from '../engine-status/engine-states.fixture.ts'
import type { SplitReport } from '../engine-status/split-report.ts'
import type { GlanceSwap } from '../engine-status/swap-report.ts'
import { composeGlanceEngine, type GlanceContext } from './compose-glance-engine.ts'
import { GlanceDismissal, glanceDismissalKeys } from './glance-dismissal.ts'
import { isGlancePipMessage } from './glance-pip.ts'
import { GLANCE_DEFAULT_PREFS, normalizeGlancePrefs } from './glance-prefs.ts'
import { glancePushOf } from './glance-push.fixture.ts'
import { type GlanceServing, mergeGlanceSessions } from './glance-sessions.ts'
import { findServingNodes } from './served-by.ts'

const off = snapshotOf({ mode: 'off' })

const compose = (snapshot: EngineSnapshot, context: Partial<GlanceContext> = {}) =>
  composeGlanceEngine(snapshot, { split: null, route: null, swap: null, peerRanks: [], ...context })

const split = (state: string, parts: Partial<SplitReport> = {}, ageMs = 0) => ({
  split: { report: splitReportOf(state, parts), ageMs },
})

const STAGES: Record<string, string> = {
  stopped: 'off',
  mounting: 'loading',
  idle: 'idle',
  reading: 'prefill',
  writing: 'generating',
  silent: 'away',
  quit: 'away',
  starting: 'loading',
}

describe('the engine', () => {
  test.each(ENGINE_STATES)('counts as $phase in the state $label', ({ name, phase, snapshot, split, route, swap }) => {
    const engine = compose(snapshot, { split, route, swap })
    const doing = name.split(' ').at(-1)!
    expect(engine).toMatchObject({ phase, stage: STAGES[doing] ?? doing, present: name !== 'stopped' })
    expect(JSON.stringify(engine)).not.toContain('s3cret')
  })

  const swapTo = (way: GlanceSwap['target']['way']) => ({
    swap: { phase: null, target: { id: 'n', name: 'Writer', modelId: MODEL, way } },
  })
  const loading = (done: number) => splitNodeOf('Book', 'loading', { load: { unit: 'bytes', done, total: 10 } })
  const rank = {
    pid: 1,
    rank: 1,
    size: 2,
    modelId: MODEL,
    backend: null,
    requester: null,
    layers: { first: 4, last: 9 },
  }

  test.each<[string, EngineSnapshot, Partial<GlanceContext>, object]>([
    [
      'is marked as stale if it stops responding',
      runningWith([WRITING], { statusDetail: 'timeout' }),
      {},
      { detail: 'Stale: timeout' },
    ],
    [
      'is marked as stale if a split model stops responding',
      runningWith([WRITING], { engine: 'distributed', statusDetail: 'timeout' }),
      split('serving'),
      { detail: 'Stale: timeout' },
    ],
    [
      'is marked as stale if the report about a split model is old',
      off,
      split('serving', {}, 6500),
      { stage: 'stale', phase: 'idle', busy: false },
    ],
    [
      'is busy while a split model serves requests, even if its status is unknown',
      off,
      split('serving', { inflight: 3 }),
      { stage: 'serving', inflight: 3, busy: true },
    ],
    [
      'shows how much of a split model is loaded',
      off,
      split('starting', { nodes: [loading(2), loading(5)] }),
      { progress: { done: 7, total: 20 } },
    ],
    [
      'shows no percentage if one Mac doesn’t say how much of a split model is loaded',
      off,
      split('starting', { nodes: [loading(2), splitNodeOf('Studio', 'loading')] }),
      { progress: 'indeterminate' },
    ],
    [
      'is shown as failed if the model that it switches to fails',
      off,
      { ...split('failed'), ...swapTo('split') },
      { stage: 'failed' },
    ],
    [
      'is shown as switching if a split model was stopped for another model',
      off,
      { ...split('failed'), ...swapTo('single') },
      { stage: 'swapping', swapTo: 'Writer' },
    ],
    [
      'hides a token in the error of a split model',
      off,
      split('failed', { lastError: '/relay/s3cret died' }),
      { detail: '/relay/… died' },
    ],
    [
      'hides a token in the error of a model on another Mac',
      off,
      { route: { ...routeReportOf('failed'), lastError: RELAY_URL } },
      { detail: 'http://127.0.0.1:8200/relay/…' },
    ],
    [
      'is shown as working if another Mac responds while it is reported as reconnecting',
      runningWith([WRITING], { engine: 'remote' }),
      { route: routeReportOf('reconnecting') },
      { stage: 'generating', phase: 'writing', detail: null },
    ],
    [
      'is hidden if the connection to another Mac was removed',
      runningWith([WRITING], { engine: 'remote' }),
      {},
      { present: false, hero: null },
    ],
    [
      'is shown as running if its status can’t be read',
      snapshotOf({ mode: 'running', statusDetail: 'timeout' }),
      {},
      { stage: 'running', detail: 'timeout' },
    ],
    [
      'is shown as hosting a part of a model if only the process for another Mac is known',
      off,
      { peerRanks: [rank] },
      { stage: 'hosting', engine: { requester: '', layers: rank.layers } },
    ],
  ])('%s', (_name, snapshot, context, shown) => expect(compose(snapshot, context)).toMatchObject(shown))

  test('shows the request of a chat rather than small background requests', () => {
    const row = (id: number, sessionId: string, work?: string): ServingRow => ({
      ...{ id, sessionId, work, via: 'swarmRouter', provider: 'vexel', model: MODEL, sessionType: 'user' },
    })
    const rows = [row(1, 'a', 'title'), row(2, 'b'), row(3, 'c', 'title'), row(4, 'd')]
    expect(
      compose(runningWith([WRITING, READING], { serving: attributeRequestsToClients(rows, 5, [], null) })),
    ).toMatchObject({
      stage: 'prefill',
      phase: 'reading',
      progress: { done: 10_700, total: 12_000, unit: 'tokens' },
      readCache: { cached: 9500 },
      chat: { sessionId: 'b', name: 'New Session', work: null },
      side: ['title'],
      otherClients: 2,
    })
  })

  test('shows the names of nodes only for the model that is being served', () => {
    const nodes = [{ id: 'n', name: 'Writer' }]
    const way = (kind: 'single' | 'split'): GlanceServing => ({
      way: { kind, modelId: 'x', servedModelId: MODEL },
      nodes,
    })
    const engine = compose(runningWith())
    expect(findServingNodes(engine, [{ error: 'no' }, way('single')])).toEqual({ nodes })
    expect(findServingNodes(engine, [way('split'), { error: 'no' }])).toEqual({ error: 'no' })
    expect(findServingNodes(compose(off), [way('single')])).toBeNull()
  })
})

test('counts a chat once, even if several windows report it', () => {
  const needsYou = [{ sessionId: 'a', sessionName: 'A', question: 'Which?' }]
  const report = {
    running: 1,
    needsYou,
    runningRows: [{ sessionId: 'a', sessionName: 'A', workingDir: '/', startedAt: 't' }],
  }
  expect(mergeGlanceSessions([])).toStrictEqual({ running: 0, needsYou: [] })
  expect(mergeGlanceSessions([report, report, { running: 2, needsYou: [] }])).toEqual({
    running: 3,
    needsYou,
    runningKeys: ['a@t'],
  })
  const twice = { ...report, needsYou: [...needsYou, ...needsYou] }
  expect(mergeGlanceSessions([report, twice, twice]).needsYou).toHaveLength(2)
})

test('reopens a closed glance for a question, or for work after a pause of over five minutes', () => {
  const [busy, idle] = [glancePushOf('writing'), glancePushOf('idle')].map(glanceDismissalKeys)
  const dismissal = new GlanceDismissal()
  dismissal.dismiss(busy!)
  const seen = [
    [idle, 1],
    [busy, 295],
    [idle, 297],
    [idle, 590],
    // The work was gone for longer than the grace period of 300 seconds, so it counts as new.
    [busy, 601],
  ] as const
  expect(seen.map(([keys, second]) => dismissal.observe(keys!, second * 1000))).toEqual([
    false,
    false,
    false,
    false,
    true,
  ])

  dismissal.dismiss(busy!)
  const needsYou = [{ sessionId: 'b', sessionName: '', question: '' }]
  expect(dismissal.observe(glanceDismissalKeys(glancePushOf('writing', { sessions: { needsYou } })), 1)).toBe(true)
  expect(dismissal.isActive).toBe(false)
})

test.each([
  ['keeps a valid setting of the glance', { desktopOptIn: true }, { ...GLANCE_DEFAULT_PREFS, desktopOptIn: true }],
  [
    'uses the default settings of the glance if one is invalid',
    { inApp: false, desktopPlace: { displayId: 1, corner: 'middle' } },
    GLANCE_DEFAULT_PREFS,
  ],
  ['uses the default settings of the glance if the stored ones aren’t an object', 'on', GLANCE_DEFAULT_PREFS],
])('%s', (_title, stored, prefs) => expect(normalizeGlancePrefs(stored)).toEqual(prefs))

test.each([
  ['no content', null],
  ['an unknown type', { type: 'toString' }],
  ['an empty session ID', { type: 'open-session', sessionId: '' }],
  ['a width of 0', { type: 'size', width: 0, height: 9 }],
  ['an invalid position', { type: 'drag-move', screenX: Number.NaN, screenY: 1 }],
])('rejects a message of the floating glance with %s', (_fault, message) =>
  expect(isGlancePipMessage(message)).toBe(false),
)
