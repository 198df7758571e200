import type { SeriesComparison } from '../../../shared/benchmark/result'
import type { BenchmarkVerdict } from '../../../shared/benchmark/verdict'

/** What a build must have in common with the other one of its series, or why it cannot be compared. */
export const seriesComparisonIdentity = (_verdict: BenchmarkVerdict): SeriesComparison => ({
  problem: 'Only a fully observed canonical Vivod 2.0 result is comparable.',
})
