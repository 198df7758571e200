import { summarizeBill } from '../../../shared/benchmark/billing.ts'
import type { BenchmarkResult } from '../../../shared/benchmark/result.ts'
import type { ForgeSeries, ForgeSeriesBuild } from '../../../shared/benchmark/series.ts'
import { isScore } from '../../../shared/benchmark/verdict.ts'
import { canonicalHash, canonicalJson } from './canonical-json.ts'

type SeriesIdentity = Pick<ForgeSeries, 'id' | 'provider' | 'model' | 'scorerVersion' | 'modelFields'>

/** Says why a result doesn't count as the given build of a series. */
function independentBuildProblem(
  series: SeriesIdentity,
  build: Pick<ForgeSeriesBuild, 'runId' | 'index'>,
  result: BenchmarkResult,
): string | undefined {
  const { runId, seriesId, buildIndex, modelFields = null, seriesComparison } = result
  if (runId !== build.runId || seriesId !== series.id || buildIndex !== build.index)
    return 'The scored result does not belong to this independent build.'
  const isSame =
    result.provider === series.provider &&
    result.modelId === series.model &&
    result.scorerVersion === series.scorerVersion &&
    canonicalJson(modelFields) === canonicalJson(series.modelFields)
  if (!isSame) return 'The scored build does not match the selected model, treatment or benchmark.'
  if (!isScore(result.score)) return 'This build has no valid canonical score.'
  if (result.nativeBuildId !== build.runId) return 'The canonical verdict names a different independent build.'
  if (seriesComparison && 'identity' in seriesComparison) return
  return seriesComparison?.problem ?? 'The raw canonical comparison receipt is missing.'
}

/** Returns the series' record of a build, updated with the build's result. */
export function toScoredBuild(
  series: SeriesIdentity,
  build: ForgeSeriesBuild,
  result: BenchmarkResult,
  endedAt: string | undefined,
): ForgeSeriesBuild {
  const { seriesComparison, score, billedCost, provider } = result
  const identity = seriesComparison && 'identity' in seriesComparison ? seriesComparison.identity : undefined
  return {
    ...build,
    outcome: 'scored',
    runKey: build.runId,
    score,
    billed: summarizeBill(billedCost, provider)?.amount ?? undefined,
    comparisonHash: identity && canonicalHash(identity),
    comparisonProblem: independentBuildProblem(series, build, result),
    endedAt,
    // Clear the error of an earlier attempt, because the build has a score now.
    error: undefined,
  }
}
