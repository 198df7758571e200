import { createIntl } from 'react-intl'
import { expect, it } from 'vitest'
import { cloudEntry, nodeEntry, ON_STUDIO, SPLIT } from '../../../../shared/nodes/nodes.fixture.ts'
import { fillMissingFields } from '../../../../shared/protocol/fill-missing-fields.ts'
import { ModelPlan } from '../../../../shared/protocol/mlx-engine/placement.ts'
import { LoadGroup, type NodeEntry, type ResidencyState, ServingNow } from '../../../../shared/protocol/nodes.ts'
import type { ProviderEntry } from '../../../engine-client/providers/provider-entry.ts'
import type { Mac } from '../../macs/mac.ts'
import { type NodeCardFacts, READING } from './node-card-facts.ts'
import { nodeCardState } from './node-card-state.ts'
import { nodeLineText } from './node-line.ts'

const intl = createIntl({ locale: 'en', defaultLocale: 'en' })

const self = { key: 'self', isSelf: true, name: 'Laptop', online: true, allows: null } as Mac
const studio = { key: 'studio', isSelf: false, name: 'Studio', online: true, allows: null } as Mac
const closed = { ...studio, allows: { answer_chat: false, run_split: false } } as Mac

const KEYS = [
  { kind: 'single', nodes: ['local'] },
  { kind: 'tensor', nodes: ['local', 'link:studio'], link: 'jaccl' },
]

function planned(way: object = {}, plan: object = {}): Pick<NodeCardFacts, 'plans'> {
  const fits = { supported: true, fit: { status: 'fits' }, nodeNames: ['Laptop', 'Old Studio'], ...way }
  const value = fillMissingFields(ModelPlan, { candidates: KEYS.map((key) => ({ key, ...fits })), ...plan })
  return { plans: { kind: 'read', plans: new Map([['org/model', value]]), storeErrors: [] } }
}

const resident = (value: ResidencyState) => ({ residency: { kind: 'read', value } }) as const
const providing = (more: object) =>
  ({
    provider: {
      kind: 'read',
      value: { name: 'openai', metadata: { display_name: 'Cloudy' }, ...more } as ProviderEntry,
    },
  }) as const

const usual: NodeCardFacts = {
  ...resident({ kind: 'notRunning' }),
  ...planned(),
  serving: null,
  servingNodeName: null,
  keptLoaded: null,
  glance: null,
  macs: [self, studio],
  modelsOn: () => null,
  loads: READING,
  provider: READING,
}

const glance = {
  stage: 'generating',
  hero: { kind: 'writing', tps: 30 },
  second: null,
  chat: { name: 'Notes' },
  nodes: [{ name: 'Laptop', peakGb: 9, budgetGb: 20 }],
  progress: { done: 2 ** 29, total: 2 ** 32, unit: 'bytes' },
} as NodeCardFacts['glance']

const serving = fillMissingFields(ServingNow, {
  kind: 'split',
  modelId: 'org/big',
  servedModelId: 'org/big',
  macNames: ['a', 'b'],
  loadPhase: 'loading',
})
const measured = [fillMissingFields(LoadGroup, { placement: KEYS[0], medianTotalMs: 12_000, count: 2 })]

const here = nodeEntry('a')
const remote = nodeEntry('a', { placement: ON_STUDIO })
const split = nodeEntry('a', { placement: SPLIT })
const follower = nodeEntry('a', { placement: { kind: 'follows' } })
const cloud = cloudEntry('a')

it.each<[string, string, NodeEntry, Partial<NodeCardFacts>]>([
  [
    'why the pool of a node cannot be read',
    'unknown, null: No file',
    { ...here, modelFrom: { kind: 'poolUnreadable', error: 'No file' } },
    resident({ kind: 'serving' }),
  ],
  [
    'that the status of a node is still being read',
    'unknown, null: Reading what serves now…',
    here,
    { residency: READING },
  ],
  [
    'for which chat a node is writing, and offers to stop the node',
    'serving, stop: Writing · Notes',
    here,
    { ...resident({ kind: 'serving' }), glance },
  ],
  [
    'the running model on a node without a model of its own',
    'follows, pinWay: Serves whatever this Mac’s engine runs: big · split across 2 Macs',
    follower,
    { serving },
  ],
  [
    'how much of the model of a node is loaded',
    'loading, null: Loading weights · 0.5 of 4.0 GB',
    here,
    { ...resident({ kind: 'loading' }), serving, glance },
  ],
  [
    'why the engine refused to load a node',
    'cantRun, details: A build holds it',
    here,
    resident({ kind: 'refusedLastTime', reason: 'A build holds it' }),
  ],
  [
    'the last known name of a Mac that has left Quorvane Link',
    'cantRun, details: Old Studio is not connected to Quorvane Link',
    split,
    { macs: [self], modelsOn: () => [] },
  ],
  [
    'that the other Mac of a node is offline',
    'cantRun, details: Studio is not connected to Quorvane Link',
    split,
    { macs: [self, { ...studio, online: false }] },
  ],
  [
    'how much memory a node lacks',
    'cantRun, details: 3 GB short',
    here,
    { ...planned({ fit: { status: 'short', detail: '3 GB short' }, outcome: { code: 'best' } }), modelsOn: () => [] },
  ],
  [
    'that the model has to be downloaded to this Mac first',
    'needsStep, openRunIt: Get the model on this Mac first',
    split,
    { modelsOn: () => [{ id: 'org/model', complete: false }] },
  ],
  [
    'that the model has to be copied to the other Mac first',
    'needsStep, openRunIt: Copy the model to Studio first',
    split,
    { modelsOn: (key) => (key === 'self' ? null : []) },
  ],
  [
    "that the other Mac doesn't allow answering chats",
    'needsStep, openRunIt: Turn on “Answer chat” on Studio first (Quorvane MLX › My Macs)',
    remote,
    { macs: [self, closed] },
  ],
  [
    "that the other Mac doesn't allow split models",
    'needsStep, openRunIt: Turn on “Run part of a split model” on Studio first (Quorvane MLX › My Macs)',
    split,
    { macs: [self, closed] },
  ],
  [
    'why a split model cannot be started',
    'needsStep, openRunIt: No cable',
    split,
    planned({ action: { kind: 'unavailable', reason: 'No cable' } }),
  ],
  [
    'that Vesk has planned no way to run the model on the Mac of the node',
    'cantRun, details: Vesk’s plan for this model has no such way',
    remote,
    {},
  ],
  [
    'that a node can be started even if its model has no plan yet',
    'ready, start: Vesk has no plan for this model yet',
    nodeEntry('a', { model: 'org/new' }),
    {},
  ],
  [
    'that a node can be started even if planning failed',
    'ready, start: No plan for this way: Broken',
    here,
    planned({}, { error: 'Broken' }),
  ],
  [
    'how long a node usually takes to start',
    'ready, start: Starts in about 12s · median of 2 loads',
    here,
    { loads: { kind: 'read', value: measured } },
  ],
  [
    'that no start of a node was measured yet',
    'ready, start: First start not measured yet',
    split,
    { loads: { kind: 'read', value: measured } },
  ],
  ['that the provider of a cloud node is still being read', 'unknown, null: Checking openai…', cloud, {}],
  [
    'that a cloud provider is being checked for the first time',
    'unknown, null: Checking Cloudy…',
    cloud,
    { ...providing({ is_configured: true }), isFirstCheck: true },
  ],
  [
    'that a cloud provider has to be set up',
    'keyMissing, setUp: Set up openai under Providers › Cloud Providers',
    cloud,
    { provider: { kind: 'read', value: null } },
  ],
  [
    'the error of a cloud provider',
    'failing, details: 401',
    cloud,
    providing({ connection_checked: true, connection_error: '401' }),
  ],
  [
    'which provider bills a cloud node',
    'cloudReady, null: Always available · billed by Cloudy',
    cloud,
    providing({ is_configured: true }),
  ],
])('shows %s', (_, expected, node, facts) => {
  const { state, action, line } = nodeCardState(node, { ...usual, ...facts })
  expect(`${state}, ${action}: ${nodeLineText(intl, line)}`).toBe(expected)
})

it('names what would be stopped by starting a node', () => {
  const facts = { ...usual, ...resident({ kind: 'notRunning', otherWay: 'a split' }) }
  expect(nodeCardState(here, facts)).toMatchObject({ state: 'displaced', displaces: 'a split' })
  expect(nodeCardState(here, { ...facts, servingNodeName: 'Big' }).displaces).toBe('Big')
  expect(nodeCardState(remote, facts).displaces).toBeNull()

  const refused = nodeCardState(here, { ...facts, keptLoaded: { name: 'Big', macNames: ['Laptop', 'Studio'] } })
  expect(refused).toMatchObject({ state: 'cantRun', displaces: null })
  expect(nodeLineText(intl, refused.line)).toBe("Can't load A: Big is kept loaded on Laptop and Studio.")
})

it('shows live figures of a node without a model of its own only while that node is serving', () => {
  expect(nodeCardState(follower, { ...usual, glance })).toMatchObject({ figures: null, memory: [] })
  expect(nodeCardState(follower, { ...usual, glance, ...resident({ kind: 'serving' }) })).toMatchObject({
    action: 'pinWay',
    figures: { kind: 'live', hero: { tps: 30 } },
    memory: [{ kind: 'peak', usedGb: 9 }],
  })
})
