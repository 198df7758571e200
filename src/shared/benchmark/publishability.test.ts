import { expect, test } from 'vitest'
import { hasProviderBill, providerBillRecord, summarizeBill } from './billing.ts'
import {
  forgePublishRefusal,
  isPublishedEntryCurrent,
  matchBoardBaseline,
  noRecordingReason,
  reliabilityStepProblem,
} from './publishability.ts'

const step = { multiplier: 1, k: 0.1, floor: 0.5, floored: false, defects: [], folded: {}, priced_as_critical: [] }
const verdict = {
  ...{ status: 'scored', publishable: true, rawScore: 0.7, checks: [{}] },
  admission: { ceiling: 1, reasons: [], failedChecksByBand: [] },
  ...{ reliability: step, critical: { multiplier: 1 } },
}

test.each([
  ['of a benchmark other than Vivod', 'sb-7.2', {}, 'sb-7.2 is not a Vivod benchmark'],
  [
    'that its scorer holds back',
    'forge-2.0',
    { status: 'held', harness_missing: ['one'] },
    'uses 1 Vivod or Jira call that',
  ],
  [
    'that its scorer calls unpublishable',
    'forge-2.0',
    { publishable: false, unpublishable_reasons: ['2 unavailable row(s)', 'runtime wasm (x)', 'odd'] },
    /could not run 2 of its tests.* Also: it was scored on the wasm runtime.* Also: the scorer's reason reads "odd"\./,
  ],
  [
    'whose scorer doesn’t say whether it is publishable',
    'forge-2.0',
    { publishable: undefined },
    'without its scorer saying',
  ],
  ['without score caps', 'forge-2.0', { checks: [] }, 'missing its score caps'],
  ['of a pilot version', 'forge-2.0-rc', {}, "before Vivod 2.0's thresholds were final"],
  ['whose reliability step is null', 'forge-2.0', { reliability: null }, 'not in the form its scorer writes'],
  [
    'whose reliability step lists an invalid defect',
    'forge-2.0',
    { reliability: { ...step, defects: [{}] } },
    'not in the form its scorer writes',
  ],
  [
    'without the multiplier for critical defects',
    'forge-2.0',
    { critical: {} },
    'does not record its critical-defect multiplier',
  ],
])('refuses to publish a result %s', (_which, scorerVersion, changes, refusal) => {
  expect(forgePublishRefusal({ scorerVersion: 'forge-2.0', verdict })).toBeUndefined()
  expect(forgePublishRefusal({ scorerVersion, verdict: { ...verdict, ...changes } })).toMatch(refusal)
})

test('reports that a Vivod 2.0 result lacks its reliability step', () => {
  const { reliability: _none, ...old } = verdict
  expect(reliabilityStepProblem('forge-2.0', old)).toContain('has no reliability step')
  expect(reliabilityStepProblem('forge-1.0', old)).toBeUndefined()
})

test('treats a published result as current until it is scored again', () => {
  const entry = { url: null, title: 'A', score: 1, source: 'app' as const, publishedAt: '2026-12-02T00:00:00Z' }
  expect(isPublishedEntryCurrent(undefined)).toBe(false)
  expect(isPublishedEntryCurrent(entry, '2026-12-01T00:00:00Z')).toBe(true)
  expect(isPublishedEntryCurrent(entry, '2026-12-03T00:00:00Z')).toBe(false)
  const found = { ...entry, publishedAt: null }
  expect([isPublishedEntryCurrent(found), isPublishedEntryCurrent(found, '2026-12-01T00:00:00Z')]).toEqual([
    true,
    false,
  ])
})

test('matches a run to an entry on the board only if exactly one entry is similar', () => {
  const run = { scorerVersion: 'sb-7.2', modelId: 'a', score: 0.5, startedAt: null, wallSecs: 60 }
  const baseline = { model: 'a', score: 0.5, url: '/1', wallSecs: 60, label: 'A' }
  const match = (...baselines: object[]) => matchBoardBaseline(run, [{ scorerVersion: 'sb-7.2', baselines }] as never)
  expect(match(baseline, { ...baseline, score: 0.51 })).toEqual({ url: '/1', title: 'A' })
  expect(match(baseline, { ...baseline, url: '/2' })).toBeUndefined()
  expect(match({ ...baseline, wallSecs: undefined, startedAt: null })).toBeUndefined()
})

test('accepts a missing recording only if the checks explain why nothing was recorded', () => {
  const detail = 'vacuous — precondition unmet: a surface rendered app content'
  const dark = ['v_theme_tokens', 'v_dark_mode', 'v_csp_clean', 'v_console_clean'].map((check) => ({
    ...{ check, tier: 'V', score: 0, detail },
  }))
  expect(noRecordingReason('forge-2.0', dark)).toBe('no surface rendered app content, so there was nothing to record')
  expect(noRecordingReason('forge-2.0', dark.with(3, { ...dark[3]!, score: 0.5 }))).toBeUndefined()
  const down = [
    { check: 'server_runs', score: 0, detail: 'crash at boot: no module' },
    { check: 'serves_page', score: 0, detail: 'GET / -> None' },
    { check: 'j_loads_data', score: 0, detail: 'not exercised: tallyd never bound its port at boot' },
  ]
  expect(noRecordingReason('sb-7.2', down)).toContain('(server_runs: crash at boot: no module;')
  expect(noRecordingReason('sb-7.2', [...down, down[0]])).toBeUndefined()
  expect(noRecordingReason('sb-6.0', down)).toBeUndefined()
})

const bill = {
  ...{ provider: 'openrouter', source: 'https://openrouter.ai/api/v1/generation (usage per generation id)' },
  ...{ status: 'incomplete', billed_usd: 0.5, missing: [{ reason: 'HTTP 404' }], incomplete_reasons: [' '] },
}

test('shows a price with missing charges as a lower bound, and never as complete', () => {
  expect(summarizeBill(bill, 'openrouter')).toMatchObject({
    ...{ amount: '≥ $0.5000', sentence: 'At least $0.5000 — 1 call not found', tone: 'warn' },
  })
  expect(providerBillRecord({ ...bill, status: 'complete' }, 'a'.repeat(64))).toMatchObject({
    ...{ status: 'incomplete', missingCallCount: 1 },
    reasons: [expect.stringContaining('Missing charges are unknown, not zero.')],
  })
  expect(providerBillRecord({ ...bill, billed_usd: null }, 'a'.repeat(64))).toMatchObject({ status: 'unavailable' })
})

test.each([
  ['a negative amount', { billed_usd: -1 }],
  ['no list of missing calls', { missing: undefined }],
  ['a fraction as the number of requests', { request_count: 1.5 }],
  ['an unknown source', { source: 'https://other.example/api/v1/generation (usage per generation id)' }],
])("rejects a provider's bill with %s", (_what, changes) => {
  expect([hasProviderBill(bill), hasProviderBill({ ...bill, ...changes })]).toEqual([true, false])
})
