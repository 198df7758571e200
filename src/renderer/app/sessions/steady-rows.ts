import { useEffect, useMemo, useState } from 'react'
import { activityRowsBySession } from '../../engine/activity/session-activity.ts'
import { useSessionActivitySnapshot } from '../../engine/activity/use-session-activity.ts'
import type { SessionListItem } from '../../engine/sessions/session-record.ts'
import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'
import { sessionActivityMs } from './session-lists.ts'

/** A pointer that has been still for so long was left there, and must not keep back what has happened since. */
const LEFT_MS = 30_000

/** The pointer moves over rows of sessions. */
const isAiming = createStore(false)
let leaving: ReturnType<typeof setTimeout> | undefined
const rest = () => {
  clearTimeout(leaving)
  isAiming.set(false)
}
const aim = () => {
  clearTimeout(leaving)
  leaving = setTimeout(rest, LEFT_MS)
  isAiming.set(true)
}

/** For the element around rows that come, go and change places by themselves. */
export function useSteadyRows() {
  useEffect(() => {
    // Whoever types, or works elsewhere, does not aim, wherever the pointer was left.
    window.addEventListener('keydown', rest, true)
    window.addEventListener('blur', rest)
    return () => {
      window.removeEventListener('keydown', rest, true)
      window.removeEventListener('blur', rest)
      rest()
    }
  }, [])
  return { onPointerMove: aim, onPointerLeave: rest }
}

/** What decides on the places of rows. It does not change under the pointer, or one would press another row than one meant. */
export function useSteady<T>(value: T): T {
  const isHeld = useStore(isAiming)
  const [held, setHeld] = useState(value)
  if (!isHeld && held !== value) setHeld(value)
  return isHeld ? held : value
}

/** The sessions that run or wait for the person, which lists put first. */
export function useActiveSessions(): ReadonlySet<string> {
  const activity = useSessionActivitySnapshot()
  return useSteady(
    useMemo(() => new Set(activityRowsBySession(activity).map(({ sessionId }) => sessionId)), [activity]),
  )
}

/** When each session was last used, by which lists are ordered. */
export function useSessionTimes(sessions: readonly SessionListItem[] | null): (session: SessionListItem) => number {
  const placed = useSteady(sessions)
  return useMemo(() => {
    const times = new Map(placed?.map((session) => [session.id, sessionActivityMs(session)]))
    return (session) => times.get(session.id) ?? sessionActivityMs(session)
  }, [placed])
}
