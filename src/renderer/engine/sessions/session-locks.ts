const PREFIX = 'open-chat:'

/** Tells every window that a session is in use, until the answered function is called. */
export function holdSession(sessionId: string): () => void {
  let release = () => {}
  const released = new Promise<void>((resolve) => {
    release = resolve
  })
  navigator.locks
    .request(PREFIX + sessionId, { mode: 'shared' }, () => released)
    .catch((error) => console.warn('Failed to mark a chat as open:', error))
  return release
}

/** The chats that any window has open. */
export async function chatsOpenAnywhere(): Promise<Set<string>> {
  const { held = [] } = await navigator.locks.query()
  return new Set(held.flatMap(({ name = '' }) => (name.startsWith(PREFIX) ? [name.slice(PREFIX.length)] : [])))
}
