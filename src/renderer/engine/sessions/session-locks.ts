import { holdSharedLock } from '../../stores/hold-shared-lock.ts'

const PREFIX = 'open-chat:'

/** Tells every window that a session is in use, until the answered function is called. */
export const holdSession = (sessionId: string) => holdSharedLock(PREFIX + sessionId)

/** The chats that any window has open. */
export async function chatsOpenAnywhere(): Promise<Set<string>> {
  const { held = [] } = await navigator.locks.query()
  return new Set(held.flatMap(({ name = '' }) => (name.startsWith(PREFIX) ? [name.slice(PREFIX.length)] : [])))
}
