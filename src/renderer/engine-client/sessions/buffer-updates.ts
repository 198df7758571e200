import type { SessionUpdateNotice } from '../../../shared/protocol/acp.ts'
import type { EngineSessionUpdate } from '../../../shared/protocol/engine-calls.ts'
import type { Messages } from '../chat/chat-message.ts'
import { readEngineMeta } from '../chat/engine-meta.ts'
import { SessionUpdateAdapter, type StoreEvent } from '../chat/session-update-adapter.ts'
import {
  forwardPlatformEvent,
  handleEngineSessionUpdate,
  handleSessionUpdateNotification,
} from '../chat/session-updates.ts'
import { truncateMessages } from '../chat/truncate-messages.ts'

/** A conversation that the engine is sending again. The window continues to show its own version in the meantime. */
interface UpdateBuffer {
  messages: Messages
  adapter: SessionUpdateAdapter
}

const updateBuffers = new Map<string, UpdateBuffer>()

/**
 * Collects the messages that the engine sends for a conversation from now on, without showing them. The returned
 * function stops this and returns the messages.
 */
export function startBufferingUpdates(sessionId: string): () => Messages {
  const buffer: UpdateBuffer = { messages: [], adapter: new SessionUpdateAdapter() }
  updateBuffers.set(sessionId, buffer)
  return () => {
    updateBuffers.delete(sessionId)
    return buffer.messages
  }
}

function applyToBuffer(buffer: UpdateBuffer, events: readonly StoreEvent[]) {
  for (const event of events) if (event.type === 'messages') buffer.messages = event.messages
}

/**
 * Handles an update about a session. While a conversation is being sent again, its messages aren't shown yet. The
 * session's name, its token usage and its running turn are still updated immediately.
 */
export function receiveSessionUpdate(notice: SessionUpdateNotice) {
  const { sessionId, update } = notice
  const buffer = updateBuffers.get(sessionId)
  if (!buffer) return handleSessionUpdateNotification(notice)
  applyToBuffer(buffer, buffer.adapter.apply(notice))
  if (update.sessionUpdate !== 'session_info_update') return forwardPlatformEvent(notice)
  const { truncatedFrom, activeRunId } = readEngineMeta(update._meta)
  if (truncatedFrom !== undefined) {
    buffer.messages = truncateMessages(buffer.messages, truncatedFrom)
    buffer.adapter = new SessionUpdateAdapter(buffer.messages)
  }
  handleSessionUpdateNotification({ sessionId, update: { ...update, _meta: { marlo: { activeRunId } } } })
}

export function receiveEngineSessionUpdate(notice: EngineSessionUpdate) {
  const buffer = updateBuffers.get(notice.sessionId)
  if (buffer && notice.update.sessionUpdate === 'status_message')
    applyToBuffer(buffer, buffer.adapter.applyEngineUpdate(notice))
  else handleEngineSessionUpdate(notice)
}
