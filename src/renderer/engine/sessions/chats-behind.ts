import { createStore } from '../../stores/create-store.ts'

/**
 * Chats that may have gone on unheard: while the engine was out of reach, or on another computer. They stay on the screen
 * as they were, but nobody may cut or fork them by what they show.
 */
export const chatsBehind = createStore<ReadonlySet<string>>(new Set())

export const isBehind = (sessionId: string) => chatsBehind.get().has(sessionId)

export const leaveBehind = (sessionIds: readonly string[]) =>
  chatsBehind.set(new Set([...chatsBehind.get(), ...sessionIds]))

export function notBehind(sessionId: string) {
  if (isBehind(sessionId)) chatsBehind.set(new Set([...chatsBehind.get()].filter((id) => id !== sessionId)))
}
