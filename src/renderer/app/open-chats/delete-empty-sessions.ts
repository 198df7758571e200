import { deleteSession, listSessionsPage } from '../../engine/sessions/session-calls.ts'
import { chatsOpenAnywhere } from '../../engine/sessions/session-locks.ts'
import type { SessionListItem } from '../../engine/sessions/session-record.ts'

/** Whoever made a session so lately may be about to open it. */
const NEW_MS = 60_000

export const isLeftBehind = (
  { id, messageCount, userSetName, hasRecipe, createdAt }: SessionListItem,
  isOpen: (sessionId: string) => boolean,
  now = Date.now(),
) => messageCount === 0 && !userSetName && !hasRecipe && !isOpen(id) && !(now - Date.parse(createdAt) < NEW_MS)

/** Clears away sessions that were opened and never used. A failure leaves them in the list. */
export async function deleteEmptySessions(): Promise<void> {
  const named = new URLSearchParams(window.location.hash.split('?')[1]).get('resumeSessionId')
  try {
    const { sessions } = await listSessionsPage()
    const open = await chatsOpenAnywhere()
    const left = sessions.filter((session) => isLeftBehind(session, (id) => id === named || open.has(id)))
    for (const { id } of left) deleteSession(id).catch(() => {})
  } catch {
    // Next time.
  }
}
