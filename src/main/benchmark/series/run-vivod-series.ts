import type { CloudChoice } from '../../../shared/benchmark/live-run'
import type { BenchmarkRunAnswer } from '../../../shared/benchmark/result'
import type { ForgeSeries } from '../../../shared/benchmark/series'

/** Two builds, one after the other. */
export async function runVivodSeries(_choice: CloudChoice | undefined): Promise<BenchmarkRunAnswer> {
  throw new Error('This part of Vesk is not available yet.')
}

/** The series of this id, else the newest. */
export const readForgeSeries = async (_id?: string): Promise<ForgeSeries | null> => null
