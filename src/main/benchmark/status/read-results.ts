import type { BenchmarkResult, ResultWithRoute } from '../../../shared/benchmark/result.ts'
import { benchmarkRunKey } from '../../../shared/benchmark/sessions.ts'
import { isSb8Version, mergeSb8Verdict } from '../../../shared/benchmark/verdict.ts'
import { findBenchmarkResult } from '../ledger/finish-build.ts'
import { readRecordInside } from '../ledger/record-files.ts'
import { readSessionIndex } from '../ledger/session-index.ts'
import { readLatestResult } from '../ledger/stored-results.ts'
import { readRunRoute } from '../publication/run-route.ts'

export async function readLastBenchmark(): Promise<BenchmarkResult | null> {
  const result = await readLatestResult()
  if (!result?.workdir || !isSb8Version(result.scorerVersion)) return result
  return mergeSb8Verdict(result, await readRecordInside(result.workdir, 'verdict.json'))
}

/** The result of the session that a page shows. */
export async function readSessionResult(runKey: string): Promise<ResultWithRoute | null> {
  const row = readSessionIndex().find((known) => benchmarkRunKey(known) === runKey)
  const found = row && (await findBenchmarkResult(row))
  if (!found) return null
  const runRoute = await readRunRoute(found.result)
  return { ...found.result, runRoute, localEngine: runRoute === 'local' }
}
