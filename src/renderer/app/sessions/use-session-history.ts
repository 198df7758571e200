import { startTransition, useCallback, useEffect, useRef, useState } from 'react'
import { onAppEvent } from '../../engine/app-event.ts'
import { listSessionsPage } from '../../engine/sessions/session-calls.ts'
import { onSessionListEdit, type SessionListEdit, type Sessions } from './session-list-edits.ts'
import { joinedSessions } from './session-lists.ts'

interface History {
  sessions: Sessions
  /** For what they were searched. */
  keyword: string
}

/** All sessions that fit a search, read page by page. What is shown stays until there is something newer. */
export function useSessionHistory(keyword: string) {
  const [history, setHistory] = useState<History>()
  const [isLoadingMore, setLoadingMore] = useState(false)
  const [hasFailed, setFailed] = useState(false)
  /** Only the newest load may change anything. */
  const loads = useRef(0)
  const shown = useRef<string>(undefined)
  /** What happened to sessions since the load began, which its answers may not know. */
  const edits = useRef<SessionListEdit[]>([])

  const load = useCallback(async () => {
    const mine = ++loads.current
    const isCurrent = () => mine === loads.current
    /** The same list once more appears as a whole, or it would shrink under the reader's eyes. */
    const isAgain = shown.current === keyword
    const show = (read: Sessions) => {
      shown.current = keyword
      const sessions = edits.current.reduce((list, edit) => edit(list), read)
      startTransition(() => setHistory({ sessions, keyword }))
    }
    edits.current = []
    setFailed(false)
    setLoadingMore(false)

    let read: Sessions = []
    let cursor: string | null = null
    try {
      do {
        const page = await listSessionsPage(cursor, { keyword })
        if (!isCurrent()) return
        read = joinedSessions(read, page.sessions)
        cursor = page.nextCursor
        if (!isAgain) {
          show(read)
          setLoadingMore(cursor !== null)
        }
      } while (cursor)
    } catch (error) {
      if (!isCurrent()) return
      const isFirst = read.length === 0
      console.error(isFirst ? 'Failed to load sessions:' : 'Failed to load remaining sessions:', error)
      setFailed(isFirst)
      setLoadingMore(false)
      return
    }
    if (isAgain) show(read)
  }, [keyword])

  useEffect(() => {
    void load()
    return () => {
      loads.current++
    }
  }, [load])

  useEffect(() => {
    const ends = [
      onAppEvent('session-created', () => void load()),
      onSessionListEdit((edit) => {
        edits.current.push(edit)
        setHistory((now) => now && { ...now, sessions: edit(now.sessions) })
      }),
    ]
    return () => {
      for (const end of ends) end()
    }
  }, [load])

  return { history, isLoadingMore, hasFailed, reload: load }
}
