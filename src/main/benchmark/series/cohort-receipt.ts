import type { BenchmarkVerdict } from '../../../shared/benchmark/verdict'

/** By which the board knows builds that ran alike. */
export interface ComparisonCohortReceipt {
  cohortCanonicalJson: string
  comparisonCohortSha: string
}

export const buildCohortReceipt = (
  _verdict: BenchmarkVerdict,
  _engineSha256: string,
): { receipt: ComparisonCohortReceipt; problem?: undefined } | { receipt?: undefined; problem: string } => ({
  problem: 'This part of Vesk is not available yet.',
})
