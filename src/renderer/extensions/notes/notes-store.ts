import { useCallback, useSyncExternalStore } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import type { NotesList } from '../../../shared/protocol/notes.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import { onConnectionOpened, onNotesChanged } from '../../engine/connection/engine-connection.ts'
import { readNotes } from '../../engine/notes/notes-client.ts'
import { createMapStore } from '../../stores/map-store.ts'

export interface NotesSnapshot {
  /** The last that could be read. */
  list?: NotesList
  error?: string
}

const UNREAD: NotesSnapshot = {}

const snapshots = createMapStore<NotesSnapshot>()
const newestReads = new Map<string, number>()
/** How many components follow each chat. */
const followers = new Map<string, number>()
let isListening = false

export async function refreshNotes(sessionId: string): Promise<void> {
  const mine = (newestReads.get(sessionId) ?? 0) + 1
  newestReads.set(sessionId, mine)
  const snapshot = await readNotes(sessionId).then(
    (list) => ({ list }),
    (error) => ({ list: snapshots.at(sessionId)?.list, error: errorText(error) }),
  )
  if (newestReads.get(sessionId) === mine) snapshots.put(sessionId, snapshot)
}

/** A chat that nobody follows is read when somebody begins to. */
export async function refreshNotesOf(sessionIds: Iterable<string>): Promise<void> {
  await Promise.all([...sessionIds].filter((id) => followers.has(id)).map(refreshNotes))
}

function listen() {
  isListening = true
  const refreshAll = () => void refreshNotesOf(followers.keys())
  onNotesChanged(({ sessionIds }) => void refreshNotesOf(sessionIds))
  onAppEvent('platform-event', ({ extension, sessionId }) => {
    if (extension === 'notes') void refreshNotesOf([sessionId])
  })
  window.addEventListener('focus', refreshAll)
  // Nothing was heard while the connection was down.
  onConnectionOpened(refreshAll)
}

function follow(sessionId: string, listener: () => void) {
  if (!isListening) listen()
  const others = followers.get(sessionId) ?? 0
  followers.set(sessionId, others + 1)
  if (others === 0) void refreshNotes(sessionId)
  const unsubscribe = snapshots.subscribe(listener)
  return () => {
    unsubscribe()
    const left = (followers.get(sessionId) ?? 1) - 1
    if (left > 0) followers.set(sessionId, left)
    else followers.delete(sessionId)
  }
}

export function useNotesList(sessionId: string): NotesSnapshot {
  const subscribe = useCallback((listener: () => void) => follow(sessionId, listener), [sessionId])
  return useSyncExternalStore(subscribe, () => snapshots.at(sessionId) ?? UNREAD)
}
