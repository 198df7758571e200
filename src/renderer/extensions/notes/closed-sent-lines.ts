import { readStoredJson, writeStoredJson } from '../../stores/page-storage.ts'

const KEY = 'marlo.notes.closedSentLines'

/** The sent notes whose line the person has closed. */
export const readClosedSentLines = (): ReadonlySet<string> =>
  new Set(readStoredJson<unknown[]>(KEY, Array.isArray, []).filter((id) => typeof id === 'string'))

/** Other chats and windows close lines too, so what is stored is read once more. */
export function closeSentLine(known: ReadonlySet<string>, noteId: string): ReadonlySet<string> {
  const closed = new Set([...readClosedSentLines(), ...known, noteId])
  writeStoredJson(KEY, [...closed])
  return closed
}
