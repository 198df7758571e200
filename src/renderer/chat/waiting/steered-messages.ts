import { isQuiet } from '../../engine/chat/chat-phase.ts'
import type { ChatSessionSnapshot } from '../../engine/chat/chat-session-store.ts'
import { engineLoss } from '../../engine/connection/engine-connection.ts'
import { isBehind } from '../../engine/sessions/chats-behind.ts'
import type { SubmitPayload } from '../controller/chat-controller.ts'
import { createKept } from '../kept-by-chat.ts'

/** A message that a running turn has. The agent has read it when the engine tells it in the conversation. */
interface SteeredMessage extends SubmitPayload {
  /** By which the engine tells it. */
  id: string
}

export const steeredMessages = createKept<readonly SteeredMessage[]>([], (messages) => messages.length > 0, {
  record: 'queue',
  name: 'steered',
  restored: (messages) => messages,
})

/** Whether the engine has yet to tell what was said while this window could not hear it. */
const isToBeTold = (sessionId: string) => isBehind(sessionId) && engineLoss.get()?.kind !== 'ended'

/** Forgets what the conversation has by now, and gives what no turn is left to read. */
export function takeUnread(sessionId: string, chat: ChatSessionSnapshot | undefined): SubmitPayload[] {
  const steered = steeredMessages.get(sessionId)
  if (steered.length === 0 || !chat?.session) return []
  const { messages, pendingLocalSteerMessageIds: pending } = chat
  const unread = steered.filter(({ id }) => pending.has(id) || !messages.findLast((message) => message.id === id))
  const isOver = isQuiet(chat) && !isToBeTold(sessionId)
  if (isOver || unread.length < steered.length) steeredMessages.set(sessionId, isOver ? [] : unread)
  return isOver ? unread.map(({ id: _, ...payload }) => payload) : []
}
