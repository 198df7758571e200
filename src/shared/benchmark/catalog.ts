import { BENCHMARK_BOARD_NAME } from '../addresses.ts'
import { isRecord } from '../is-record.ts'
import { type BenchmarkFamily, benchmarkFamilyOf, isBenchmarkFamily } from './families.ts'
import { appScorerVersion, isOlderVersion, isStableVersion } from './tiers.ts'
import { scorerDisplayName } from './titles.ts'

/** A published result that others are compared with. */
export interface BenchmarkBaseline {
  model?: string
  score?: number
  url?: string
  title?: string
  label?: string
  startedAt?: string
  wallSecs?: number
}

/** One benchmark as the board lists it. The board is another's, so any member may be missing. */
export interface CatalogEntry {
  scorerVersion?: string
  family?: string
  /** From before there were families; counts for Tarrock alone. */
  current?: boolean
  familyCurrent?: boolean
  frozen?: boolean
  title?: string
  baselines?: BenchmarkBaseline[]
}

export type CatalogAnswer =
  /** `stale` when the board could not be reached, and this is what it said last. */
  | { ok: true; benchmarks: CatalogEntry[]; fetchedAt: string; stale?: true }
  | { ok?: false; error: string; detail: string }

export const catalogEntryFamily = ({ family, scorerVersion }: CatalogEntry): BenchmarkFamily =>
  isBenchmarkFamily(family) ? family : benchmarkFamilyOf(scorerVersion)

export const isFamilyCurrent = (entry: CatalogEntry): boolean =>
  typeof entry.familyCurrent === 'boolean'
    ? entry.familyCurrent
    : catalogEntryFamily(entry) === 'sb' && entry.current === true

/** Why a tier may not be run or scored again now; nothing when it may. `checked` is the version of a saved build. */
export function gateBenchmarkTier(
  catalog: readonly CatalogEntry[] | null | undefined,
  { stale = false, checked, family = 'sb' }: { stale?: boolean; checked?: string; family?: BenchmarkFamily } = {},
): string | undefined {
  const board = BENCHMARK_BOARD_NAME
  const own = appScorerVersion(family)
  if (!catalog || stale) return `Connect to ${board} to verify the latest stable benchmark before running.`

  const current = catalog.filter(
    (entry) => isRecord(entry) && catalogEntryFamily(entry) === family && isFamilyCurrent(entry),
  )
  if (family === 'forge' && current.length === 0)
    return `${board} lists no current Vivod benchmark yet, so a Vivod run cannot be verified. Refresh once the Vivod board opens.`

  const [entry] = current
  const version = entry?.scorerVersion
  const isOnlyStable = current.length === 1 && isStableVersion(version, family)
  if (isOnlyStable && isStableVersion(own, family) && isOlderVersion(version, own))
    return `${board} has not opened ${scorerDisplayName(own)} yet: its current benchmark is still ${scorerDisplayName(version)}. Refresh once it opens.`
  if (!isOnlyStable || entry?.frozen !== false)
    return family === 'forge'
      ? `${board} has no single Vivod benchmark open for new runs right now, so a Vivod run cannot start or be re-scored until one opens.`
      : 'The catalog has no single available stable benchmark. Refresh before running.'
  if (version !== own)
    return `Update Vesk to run the latest stable benchmark (${scorerDisplayName(version)}). This app bundles ${scorerDisplayName(own)}.`
  if ((checked ?? own) !== version)
    return 'This benchmark is history only. Only the latest stable benchmark can be run or re-scored.'
}
