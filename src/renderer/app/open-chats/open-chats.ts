import { holdsWork } from '../../chat/held-work.ts'
import { type AppEventDetails, onAppEvent } from '../../engine/app-event.ts'
import { chatSessionReader } from '../../engine/chat/chat-session-store.ts'
import { createStore } from '../../stores/create-store.ts'

/** A chat that stays mounted while the person is elsewhere. */
export type ActiveSessionEntry = AppEventDetails['add-active-session']

/** As many stay open, unless more of them hold work. */
const MOST = 10

/** From the one that was brought forward longest ago to the newest. */
export const openChats = createStore<readonly ActiveSessionEntry[]>([])

/** Puts a chat last. What it was opened with the first time stays. */
export function broughtForward(
  chats: readonly ActiveSessionEntry[],
  opened: ActiveSessionEntry,
  isNeeded: (sessionId: string) => boolean,
): ActiveSessionEntry[] {
  const chat = chats.find(({ sessionId }) => sessionId === opened.sessionId) ?? opened
  const others = chats.filter((other) => other !== chat)
  while (others.length >= MOST) {
    const idle = others.findIndex(({ sessionId, initialMessage }) => !initialMessage && !isNeeded(sessionId))
    if (idle < 0) break
    others.splice(idle, 1)
  }
  return [...others, chat]
}

function isNeeded(sessionId: string) {
  const { chatState = 'idle' } = chatSessionReader.getSnapshot(sessionId) ?? {}
  return chatState !== 'idle' || holdsWork(sessionId)
}

/** Follows what the page tells of its chats, for as long as the answered function is not called. */
export function followOpenChats(): () => void {
  const ends = [
    onAppEvent('add-active-session', (chat) => openChats.set(broughtForward(openChats.get(), chat, isNeeded))),
    onAppEvent('clear-initial-message', ({ sessionId }) =>
      openChats.set(
        openChats.get().map((chat) => (chat.sessionId === sessionId ? { ...chat, initialMessage: undefined } : chat)),
      ),
    ),
    onAppEvent('session-deleted', ({ sessionId }) =>
      openChats.set(openChats.get().filter((chat) => chat.sessionId !== sessionId)),
    ),
  ]
  return () => {
    for (const end of ends) end()
  }
}
