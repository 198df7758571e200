import { expect, it, test } from 'vitest'
import { isValidModelFields, splitModelFields } from './model-fields.ts'
import { providerErrorLine } from './provider-errors.ts'
import { type ForgeSeries, type ForgeSeriesBuild, shouldApplySeriesUpdate, summarizeSeries } from './series.ts'

const build = (index: 1 | 2, score: number, rest: Partial<ForgeSeriesBuild> = {}): ForgeSeriesBuild => ({
  ...{ index, runId: `cloud-${index}`, outcome: 'scored', score, comparisonHash: 'a'.repeat(64) },
  ...rest,
})

test('summarizes two builds of a series only if they can be compared', () => {
  expect(summarizeSeries([build(1, 0.8), build(2, 0.6)])).toMatchObject({
    count: 2,
    min: 0.6,
    max: 0.8,
    provisional: false,
  })
  expect(summarizeSeries([build(1, 0.6), build(2, 0.8)]).median).toBeCloseTo(0.7)
  const failed = build(2, 0, { outcome: 'failed', comparisonProblem: 'Why.' })
  expect(summarizeSeries([build(1, 0.6), failed])).toEqual({
    ...{ count: 1, median: 0.6, min: 0.6, max: 0.6, provisional: true, reason: 'Why.' },
  })
  expect(summarizeSeries([build(1, 0.6), build(2, 0.8, { comparisonHash: 'b'.repeat(64) })])).toMatchObject({
    count: 0,
  })
})

const series = (id: string, running: boolean, currentBuild: 1 | 2) => ({ id, running, currentBuild }) as ForgeSeries
it.each([
  ['shows a series that has started if there was none before', null, series('a', true, 1), true],
  ['ignores another series while one is running', series('a', true, 1), series('b', true, 1), false],
  ['ignores an update about an earlier build', series('a', true, 2), series('a', true, 1), false],
  ['ignores a late update that a finished series is running', series('a', false, 2), series('a', true, 2), false],
  ['shows that a series has finished', series('a', true, 2), series('a', false, 2), true],
  ['ignores an empty update while a series is running', series('a', true, 1), null, false],
])('%s', (_what, current, incoming, applies) => expect(shouldApplySeriesUpdate(current, incoming)).toBe(applies))

test('doesn’t send the user’s reasoning effort to the model, because the benchmark sets it', () => {
  expect(splitModelFields({ temperature: 0.2, effort: 'high' })).toEqual({
    sent: { temperature: 0.2 },
    pinnedByTier: ['effort'],
  })
})
test('rejects model options with an invalid name or value', () => {
  expect([{ a_1: 'x' }, { A: 1 }, { a: '' }, { a: 'x'.repeat(65) }, { a: null }].map(isValidModelFields)).toEqual([
    ...[true, false, false, false, false],
  ])
})

test('says how many errors a provider returned, which was the last, and when Vesk gave up', () => {
  const summary = {
    ...{ count: 1234, byKind: {}, lastStatus: 429, lastCode: 'rate_limited', lastProvider: 'openrouter' },
    ...{ lastMessage: null, lastAtMs: 0, gaveUp: { count: 5, elapsedS: 150, message: null } },
  }
  const end = ' · Vesk stopped waiting after 5 in a row over 2.5 min'
  expect(providerErrorLine(summary)).toBe(`Provider errors: 1,234 (last 429 rate_limited openrouter)${end}`)
  expect(providerErrorLine({ ...summary, gaveUp: null }, 90_000)).toContain('openrouter, 2 min ago)')
})
