import { type BenchmarkFamily, benchmarkFamilyOf, isBenchmarkFamily } from '../../../shared/benchmark/families.ts'
import type { ForgeSeries } from '../../../shared/benchmark/series.ts'
import { type BenchmarkSession, benchmarkRunKey, benchmarkSessionStartMs } from '../../../shared/benchmark/sessions.ts'
import type { BenchmarkEra } from './group-benchmark-eras.ts'

const newestSession = (sessions: readonly BenchmarkSession[]) =>
  sessions.toSorted((a, b) => benchmarkSessionStartMs(b) - benchmarkSessionStartMs(a))[0]

/**
 * Returns the benchmark family and the session that an address refers to, ignoring names that don't exist. `series` is
 * the series that the page is following. It counts as running even between its two builds, and stays visible after it
 * ends.
 */
export function findShownSession(
  query: URLSearchParams,
  sessions: readonly BenchmarkSession[],
  eras: readonly BenchmarkEra[],
  series?: ForgeSeries | null,
): { family: BenchmarkFamily; session: BenchmarkSession | undefined } {
  const [wantedFamily, runKey, seriesId, wantedEra] = ['family', 'run', 'series', 'era'].map((name) => query.get(name))
  const familyOf = (version: string) =>
    eras.find(({ scorerVersion }) => scorerVersion === version)?.family ?? benchmarkFamilyOf(version)
  const named = sessions.find((session) => benchmarkRunKey(session) === runKey)
  const running = sessions.find(({ outcome }) => outcome === 'running')

  const family = isBenchmarkFamily(wantedFamily)
    ? wantedFamily
    : seriesId
      ? 'forge'
      : familyOf(named?.scorerVersion ?? (wantedEra || (running ?? series)?.scorerVersion) ?? '')

  const builds = sessions.filter((session) => seriesId && session.seriesId === seriesId)
  const build =
    builds.find(({ outcome }) => outcome === 'running') ??
    builds.toSorted((a, b) => (b.buildIndex ?? 0) - (a.buildIndex ?? 0))[0]
  if (build ?? named) return { family, session: build ?? named }

  const own = sessions.filter(({ scorerVersion }) => familyOf(scorerVersion) === family)
  const live = own.find(({ outcome }) => outcome === 'running')
  if (live || query.get('new') === '1') return { family, session: live }
  const ofEra = own.filter(({ scorerVersion }) => !wantedEra || scorerVersion === wantedEra)
  return { family, session: newestSession(ofEra) }
}
