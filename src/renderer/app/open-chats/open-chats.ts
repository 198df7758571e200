import { needsToStayOpen } from '../../chat/kept-by-chat.ts'
import { firstMessages } from '../../chat/waiting/first-message.ts'
import { type AppEventDetails, onAppEvent } from '../../engine/app-event.ts'
import { isAtRest } from '../../engine/chat/chat-phase.ts'
import { chatSessionReader } from '../../engine/chat/chat-session-store.ts'
import { createStore } from '../../stores/create-store.ts'

/** A chat that stays mounted while the person is elsewhere. */
export interface ActiveSessionEntry {
  sessionId: string
}

/** As many stay open, unless more of them hold work. */
const MOST = 10

/** From the one that was brought forward longest ago to the newest. */
export const openChats = createStore<readonly ActiveSessionEntry[]>([])

/** Puts a chat last. */
export function broughtForward(
  chats: readonly ActiveSessionEntry[],
  opened: ActiveSessionEntry,
  isNeeded: (sessionId: string) => boolean,
): ActiveSessionEntry[] {
  const chat = chats.find(({ sessionId }) => sessionId === opened.sessionId) ?? opened
  const others = chats.filter((other) => other !== chat)
  while (others.length >= MOST) {
    const idle = others.findIndex(({ sessionId }) => !isNeeded(sessionId))
    if (idle < 0) break
    others.splice(idle, 1)
  }
  return [...others, chat]
}

const isNeeded = (sessionId: string) =>
  !isAtRest(chatSessionReader.getSnapshot(sessionId)) || needsToStayOpen(sessionId)

function open({ sessionId, ...first }: AppEventDetails['add-active-session']) {
  // Going back to an address tells again what its chat was opened with.
  const isNew = openChats.get().every((chat) => chat.sessionId !== sessionId)
  if (first.isToStart || (isNew && first.initialMessage))
    firstMessages.set(sessionId, {
      ...first,
      initialMessage: first.initialMessage ?? firstMessages.get(sessionId)?.initialMessage,
    })
  openChats.set(broughtForward(openChats.get(), { sessionId }, isNeeded))
}

/** Follows what the page tells of its chats, for as long as the answered function is not called. */
export function followOpenChats(): () => void {
  const ends = [
    onAppEvent('add-active-session', open),
    onAppEvent('session-deleted', ({ sessionId }) =>
      openChats.set(openChats.get().filter((chat) => chat.sessionId !== sessionId)),
    ),
  ]
  return () => {
    for (const end of ends) end()
  }
}
