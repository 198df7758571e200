import { openChats } from './open-chats.ts'

const PREFIX = 'open-chat:'

/** Lets the other windows know which chats are open in this one, for as long as the answered function is not called. */
export function lockOpenChats(): () => void {
  const held = new Map<string, () => void>()
  const follow = () => {
    const open = new Set(openChats.get().map(({ sessionId }) => sessionId))
    for (const [sessionId, release] of held) {
      if (open.has(sessionId)) continue
      release()
      held.delete(sessionId)
    }
    for (const sessionId of open) if (!held.has(sessionId)) held.set(sessionId, hold(sessionId))
  }
  follow()
  const unsubscribe = openChats.subscribe(follow)
  return () => {
    unsubscribe()
    for (const release of held.values()) release()
  }
}

function hold(sessionId: string): () => void {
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
