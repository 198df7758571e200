import { useEffect, useState } from 'react'
import type { ForgeSeries } from '../../../shared/benchmark/series.ts'
import type { BenchmarkSession } from '../../../shared/benchmark/sessions.ts'
import { errorText } from '../../../shared/error-text.ts'

/** Which series an address shows. */
function askedSeriesId(
  query: URLSearchParams,
  live: ForgeSeries | null,
  session: BenchmarkSession | undefined,
): string | undefined {
  const named = query.get('series')
  if (named) return named
  if (query.get('run')) return session?.seriesId
  if (query.get('new') === '1') return
  return live?.id ?? session?.seriesId
}

interface ReadSeries {
  id: string
  series: ForgeSeries | null
  /** Why it could not be read; empty when it just is not there. */
  error: string
}

/** The series to show: the live one as the pushes tell it, any other as it was saved. */
export function useShownSeries(
  query: URLSearchParams,
  live: ForgeSeries | null,
  session: BenchmarkSession | undefined,
  sessions: readonly BenchmarkSession[],
): { series: ForgeSeries | null; unreadable: string | null } {
  const id = askedSeriesId(query, live, session)
  const [read, setRead] = useState<ReadSeries | null>(null)
  // Each line of its harness brings the series along.
  const isTold = live?.running === true && live.id === id
  const told = isTold ? null : live

  // biome-ignore lint/correctness/useExhaustiveDependencies: what changes the sessions may have changed the series
  useEffect(() => {
    if (!id || isTold) return
    let isWanted = true
    window.desktopBridge.benchmarkSeries(id).then(
      (series) => isWanted && setRead({ id, series, error: '' }),
      (error) => isWanted && setRead((known) => ({ id, series: keptOf(known, id), error: errorText(error) })),
    )
    return () => {
      isWanted = false
    }
  }, [id, sessions, told, isTold])

  const own = read?.id === id ? read : null
  const isLive = live !== null && live.id === id && (live.running || !own?.series || own.series.running)
  const series = isLive ? live : (own?.series ?? null)
  const isUnreadable = own !== null && (own.series === null || own.error !== '') && !series?.running
  return { series, unreadable: isUnreadable ? own.error : null }
}

const keptOf = (known: ReadSeries | null, id: string) => (known?.id === id ? known.series : null)
