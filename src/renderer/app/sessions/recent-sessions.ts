import { useEffect } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import { DEFAULT_SESSION_NAME } from '../../../shared/session-name.ts'
import { runningRowsOf } from '../../engine/activity/session-activity.ts'
import { sessionActivityStore } from '../../engine/activity/session-activity-store.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import { onConnectionOpened } from '../../engine/connection/engine-connection.ts'
import { explainLoss, readAgain } from '../../engine/reads/reads.ts'
import {
  isSomebodys,
  listSessionsPage,
  readSessionListItem,
  type SessionsPage,
} from '../../engine/sessions/session-calls.ts'
import { normalizeSessionName } from '../../engine/sessions/session-name.ts'
import { answerInTime } from '../../stores/answer-in-time.ts'
import { createStore } from '../../stores/create-store.ts'
import { createLatest } from '../../stores/latest.ts'
import { useStore } from '../../stores/use-store.ts'
import { onSessionListEdit, type Sessions } from './session-list-edits.ts'
import {
  addSessionToList,
  joinedSessions,
  mergeNewSessions,
  SESSION_LIST_CAP,
  sessionRecordToListItem,
} from './session-lists.ts'

interface RecentSessions {
  /** Null until they have been read. */
  sessions: Sessions | null
  /** The engine has more than these. */
  hasOlder: boolean
  /** Why the last read failed. */
  error?: string
}

/** For a while after a session was made, the engine's list changes by itself: it gets the session, and a name for it. */
const BURST_PAUSE_MS = 300
const BURST_READS = Math.ceil(10_000 / BURST_PAUSE_MS)
const isSettled = ({ sessions }: RecentSessions) =>
  sessions?.every(({ name, messageCount }) => messageCount > 0 && normalizeSessionName(name) !== DEFAULT_SESSION_NAME)

const LOOK_EVERY_MS = 30_000

const recent = createStore<RecentSessions>({ sessions: null, hasOlder: false })
function change(edit: (sessions: Sessions) => Sessions) {
  const { sessions, ...rest } = recent.get()
  if (sessions) recent.set({ ...rest, sessions: edit(sessions) })
}

function publish(next: RecentSessions) {
  if (JSON.stringify(next) !== JSON.stringify(recent.get())) recent.set(next)
}

const latest = createLatest<RecentSessions>(publish, (error) => {
  console.error('Failed to fetch sessions:', error)
  publish({ ...recent.get(), sessions: recent.get().sessions ?? [], error: errorText(error) })
})
/** The newest read, as long as it is under way. */
let reading: Promise<unknown> | undefined

/** The engine gives its list in pages. Until the last is read again, what was known of the older sessions stays. */
async function readPages(isNews: () => boolean, onlyNewest: boolean): Promise<RecentSessions> {
  let read: Sessions = []
  let cursor: string | null = null
  for (;;) {
    const page: SessionsPage = await answerInTime(listSessionsPage(cursor))
    const { sessions, hasOlder } = recent.get()
    const known = sessions?.filter(isSomebodys) ?? []
    read = joinedSessions(read, page.sessions)
    cursor = page.nextCursor
    const isWhole = cursor === null || read.length >= SESSION_LIST_CAP
    const next = {
      sessions: mergeNewSessions(known, isWhole ? read : joinedSessions(read, known)),
      hasOlder: isWhole ? cursor !== null || read.length > SESSION_LIST_CAP : hasOlder,
    }
    if (isWhole || onlyNewest || !isNews()) return next
    publish(next)
  }
}

export async function refreshRecentSessions({ onlyNewest = false } = {}): Promise<void> {
  if (onlyNewest && reading) return void (await reading)
  const mine = latest.ask((isNews) => readPages(isNews, onlyNewest).catch(explainLoss)).catch(() => {})
  reading = mine
  await mine
  if (reading === mine) reading = undefined
}

async function readOne(sessionId: string) {
  try {
    const item = await readSessionListItem(sessionId)
    change((sessions) => sessions.map((session) => (session.id === sessionId ? item : session)))
  } catch (error) {
    console.warn('Failed to read session:', error)
  }
}

/** Schedules and others at the engine make sessions as well, and nobody tells of them. */
async function lookForOthers() {
  const before = recent.get()
  await refreshRecentSessions({ onlyNewest: true })
  if (recent.get() !== before) void readAgain('sessions')
}

/** Looks when a turn begins in a session that is not listed, and when that turn has ended. */
function followUnlistedTurns(): () => void {
  const unlisted = new Set<string>()
  return sessionActivityStore.subscribe(() => {
    const running = new Set(runningRowsOf(sessionActivityStore.getSnapshot()).map(({ sessionId }) => sessionId))
    const listed = new Set(listedSessions().map(({ id }) => id))
    const come = [...running].filter((id) => !unlisted.has(id) && !listed.has(id))
    const gone = [...unlisted].filter((id) => !running.has(id))
    for (const id of come) unlisted.add(id)
    for (const id of gone) unlisted.delete(id)
    if (come.length + gone.length > 0) void lookForOthers()
  })
}

function follow(): () => void {
  let burst: ReturnType<typeof setInterval> | undefined
  const startBurst = (reads: number) => {
    let left = reads
    const readNewest = async () => {
      await refreshRecentSessions({ onlyNewest: true })
      if (--left > 0 && !isSettled(recent.get())) return
      clearInterval(own)
      if (burst === own) burst = undefined
    }
    const own = setInterval(readNewest, BURST_PAUSE_MS)
    void readNewest()
    return own
  }
  const refresh = () => void refreshRecentSessions()
  const ends = [
    onAppEvent('session-created', (created) => {
      if (created) change((sessions) => addSessionToList(sessions, sessionRecordToListItem(created.session)))
      // Where the person is not, the name comes with an event as well, only later.
      burst ??= startBurst(document.hasFocus() ? BURST_READS : 1)
    }),
    onSessionListEdit((edit) => {
      change(edit)
      if (!reading) return
      // An answer that is on its way does not know of it.
      latest.drop()
      void refreshRecentSessions()
    }),
    // A read under way is what has reached the engine.
    onConnectionOpened(() => reading || refresh()),
    onAppEvent('message-stream-finished', ({ sessionId }) => void readOne(sessionId)),
    followUnlistedTurns(),
  ]
  // A short turn may come and go unseen. Whoever is away gets the list when they come back.
  const looking = setInterval(() => document.hasFocus() && void lookForOthers(), LOOK_EVERY_MS)
  window.addEventListener('focus', refresh)
  refresh()
  return () => {
    clearInterval(burst)
    clearInterval(looking)
    window.removeEventListener('focus', refresh)
    for (const end of ends) end()
  }
}

let watchers = 0
let stopFollowing = () => {}

function watch() {
  if (watchers++ === 0) stopFollowing = follow()
  return () => {
    if (--watchers === 0) stopFollowing()
  }
}

export const listedSessions = (): Sessions => recent.get().sessions ?? []

/** The newest sessions in the engine's order, kept up to date while somebody looks at them. */
export function useRecentSessions(): RecentSessions {
  useEffect(watch, [])
  return useStore(recent)
}

/** Adds a session that is open but too old for the list. */
export function useListedSession(sessionId: string | null) {
  const isMissing = useStore(
    recent,
    ({ sessions }) => sessionId !== null && sessions !== null && !sessions.some(({ id }) => id === sessionId),
  )
  useEffect(() => {
    if (!isMissing || !sessionId) return
    readSessionListItem(sessionId).then(
      (item) => change((sessions) => addSessionToList(sessions, item)),
      (error) => console.error('Failed to fetch active session:', error),
    )
  }, [isMissing, sessionId])
}
