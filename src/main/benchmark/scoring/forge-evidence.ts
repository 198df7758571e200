import { benchmarkFamilyOf } from '../../../shared/benchmark/families.ts'
import { noRecordingReason } from '../../../shared/benchmark/publishability.ts'
import type { BenchmarkResult } from '../../../shared/benchmark/result.ts'
import type { BenchmarkSessionRow } from '../ledger/session-rows.ts'
import { readMediaManifest } from '../media/media-manifest.ts'
import { readCachedRecordingFacts } from '../media/recording-facts.ts'
import { stripPilotSuffix } from './eligibility.ts'

/**
 * Whether the recording of a finished Vivod build is missing without an explanation. Reads cached facts, because lists
 * check this repeatedly.
 */
export async function isForgeEvidenceMissing(
  row: BenchmarkSessionRow,
  found: { result: Pick<BenchmarkResult, 'workdir' | 'verdict'> } | null,
): Promise<boolean> {
  if (row.outcome !== 'finished' || benchmarkFamilyOf(row.scorerVersion) !== 'forge') return false
  const { workdir, verdict } = found?.result ?? {}
  if (!workdir) return false
  const { videos, error } = await readMediaManifest(workdir, readCachedRecordingFacts)
  if (videos.length === 1 && !error) return false
  return !noRecordingReason(stripPilotSuffix(row.scorerVersion), verdict?.checks)
}
