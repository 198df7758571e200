import { useEffect, useEffectEvent, useState } from 'react'
import type { CatalogAnswer } from '../../shared/benchmark/catalog.ts'
import type { BenchmarkSession } from '../../shared/benchmark/sessions.ts'
import { errorText } from '../../shared/error-text.ts'

export type CatalogState =
  { state: 'loading' } | (CatalogAnswer & { ok: true; state: 'ok' }) | { state: 'absent'; message: string }

async function readCatalog(): Promise<CatalogState> {
  try {
    const answer = await window.desktopBridge.benchmarkCatalog()
    return answer.ok ? { ...answer, state: 'ok' } : { state: 'absent', message: answer.error }
  } catch (error) {
    return { state: 'absent', message: errorText(error) }
  }
}

/** The board's catalog, and the runs of this machine. These are read again at each new edition. */
export function useBenchmarkLists(sessionsEdition: number) {
  const [catalog, setCatalog] = useState<CatalogState>({ state: 'loading' })
  const [sessions, setSessions] = useState<BenchmarkSession[]>([])

  const loadSessions = useEffectEvent(async () => {
    // What was listed last stays when it cannot be read.
    const listed = await window.desktopBridge.benchmarkSessions().catch(() => null)
    if (listed) setSessions(listed.sessions)
  })
  const refreshCatalog = async () => setCatalog(await readCatalog())
  const readFirst = useEffectEvent(refreshCatalog)

  useEffect(() => {
    // A run that was published elsewhere is found in the catalog.
    void readFirst().then(loadSessions)
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: the edition says when
  useEffect(() => void loadSessions(), [sessionsEdition])

  return { catalog, sessions, refreshCatalog }
}
