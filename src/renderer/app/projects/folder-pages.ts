import { useCallback, useEffect, useState } from 'react'
import { onAppEvent } from '../../engine/app-event.ts'
import { listSessionsPage } from '../../engine/sessions/session-calls.ts'
import type { SessionListItem } from '../../engine/sessions/session-record.ts'
import { allSessionsOf } from './project-groups.ts'

/** What was read of one folder's own list, page by page. */
export interface FolderSessionsState {
  sessions: readonly SessionListItem[]
  nextCursor: string | null
  loading: boolean
  loaded: boolean
  error: boolean
}

const NOTHING_READ: FolderSessionsState = {
  sessions: [],
  nextCursor: null,
  loading: false,
  loaded: false,
  error: false,
}

type Pages = ReadonlyMap<string, FolderSessionsState>
type Edit = (state: FolderSessionsState) => Partial<FolderSessionsState>

const edited = (pages: Pages, path: string, edit: Edit): Pages => {
  const state = pages.get(path) ?? NOTHING_READ
  return new Map(pages).set(path, { ...state, ...edit(state) })
}

export function useFolderPages() {
  const [pages, setPages] = useState<Pages>(new Map())

  const load = useCallback(async (path: string, cursor: string | null = null) => {
    const change = (edit: Edit) => setPages((now) => edited(now, path, edit))
    change(() => ({ loading: true, error: false }))
    try {
      const page = await listSessionsPage(cursor, { cwd: path })
      change(({ sessions }) => ({
        sessions: allSessionsOf(cursor ? sessions : [], page.sessions),
        nextCursor: page.nextCursor,
        loading: false,
        loaded: true,
      }))
    } catch (error) {
      console.error('Failed to load project sessions:', error)
      change(() => ({ loading: false, error: true }))
    }
  }, [])

  useEffect(() => {
    const everywhere = (edit: (sessions: readonly SessionListItem[]) => SessionListItem[]) =>
      setPages((now) => new Map([...now].map(([path, state]) => [path, { ...state, sessions: edit(state.sessions) }])))
    const ends = [
      onAppEvent('session-deleted', ({ sessionId }) =>
        everywhere((sessions) => sessions.filter(({ id }) => id !== sessionId)),
      ),
      onAppEvent('session-renamed', ({ sessionId, newName }) =>
        everywhere((sessions) =>
          sessions.map((session) => (session.id === sessionId ? { ...session, name: newName } : session)),
        ),
      ),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [])

  return { pages, load }
}
