import type { BenchmarkResult, RoutedResult } from '../../../shared/benchmark/result'
import { benchmarkRunKey } from '../../../shared/benchmark/sessions'
import { isSb8, mergeSb8Verdict } from '../../../shared/benchmark/verdict'
import { lookupBenchmarkResult } from '../ledger/finish-build'
import { readRecordInside } from '../ledger/record-files'
import { readSessionIndex } from '../ledger/session-index'
import { readLatestResult } from '../ledger/stored-results'
import { readRunRoute } from '../publication/run-route'

export async function readLastBenchmark(): Promise<BenchmarkResult | null> {
  const result = await readLatestResult()
  if (!result?.workdir || !isSb8(result.scorerVersion)) return result
  return mergeSb8Verdict(result, await readRecordInside(result.workdir, 'verdict.json'))
}

/** The result of the session that a page shows. */
export async function readRoutedResult(runKey: string): Promise<RoutedResult | null> {
  const row = readSessionIndex().find((known) => benchmarkRunKey(known) === runKey)
  const found = row && (await lookupBenchmarkResult(row))
  if (!found) return null
  const runRoute = await readRunRoute(found.result)
  return { ...found.result, runRoute, localEngine: runRoute === 'local' }
}
