import { expect, test } from 'vitest'
import type { ForgeSeries } from '../../../shared/benchmark/series.ts'
import type { BenchmarkSessionRow } from '../ledger/session-rows.ts'
import { planSeriesPublication } from './series-plan.ts'

const rows = [1, 2].map((buildIndex) => ({ runId: `b${buildIndex}`, seriesId: 's', buildIndex }) as BenchmarkSessionRow)
const series = {
  ...{ id: 's', running: false, stage: 'finished', summary: { count: 2, provisional: false } },
  builds: rows.map(({ runId, buildIndex }) => ({ runId, index: buildIndex, outcome: 'scored' })),
} as ForgeSeries

test.each<[string, Partial<ForgeSeries>, string]>([
  ['both builds of a finished series', {}, 'pair'],
  ['nothing while the series runs', { running: true }, 'wait'],
  // The second build of a cancelled series can still get a score later, through “Retry scoring”.
  ['only the requested build after the series was cancelled', { stage: 'cancelled' }, 'single'],
])('publishes %s', (_, changes, kind) => {
  expect(planSeriesPublication(rows[0], { ...series, ...changes }, rows).kind).toBe(kind)
})
