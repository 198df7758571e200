import { useRead } from '../../engine-client/reads/use-read.ts'
import { readSessionListItem } from '../../engine-client/sessions/session-calls.ts'
import { logRejection } from '../../stores/log-rejection.ts'

const UNREAD = 'Failed to load a chat, so its previous name is shown:'

/**
 * Returns the current name of a session. If it can't be read, returns `fallback`, the name that the session had when it
 * was mentioned.
 */
export function useSessionName(sessionId: string, fallback: string): string {
  const { data: name = fallback } = useRead(
    ['session-name', sessionId],
    async () => (await logRejection(readSessionListItem(sessionId), UNREAD, 'warn')).name,
  )
  return name
}
