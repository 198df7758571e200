import { readStored, writeStored } from '../../stores/page-storage.ts'

/*
 * An app in a window of its own reaches its server through a session. That is nobody's chat, so every window knows it by
 * a mark: no list shows it, and once the app's window has gone, however that ended, it is deleted.
 */
const PREFIX = 'appSession.'
const LEFT = 'left'

export const markAppSession = (sessionId: string, isLeft = false) =>
  writeStored(PREFIX + sessionId, isLeft ? LEFT : 'open')

export const forgetAppSession = (sessionId: string) => writeStored(PREFIX + sessionId, null)

export const isAppSession = (sessionId: string) => readStored(PREFIX + sessionId) !== null

export const appSessions = (): string[] =>
  Object.keys(localStorage)
    .filter((key) => key.startsWith(PREFIX))
    .map((key) => key.slice(PREFIX.length))

/** Whether its app has said that it goes. */
export const isLeftByApp = (sessionId: string) => readStored(PREFIX + sessionId) === LEFT

/** Calls back when an app in another window has gone, until the answered function is called. */
export function onAppSessionLeft(listener: () => void): () => void {
  const heard = ({ key, newValue }: StorageEvent) => {
    if (key?.startsWith(PREFIX) && newValue === LEFT) listener()
  }
  window.addEventListener('storage', heard)
  return () => window.removeEventListener('storage', heard)
}
