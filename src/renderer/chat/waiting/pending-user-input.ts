import { useSyncExternalStore } from 'react'
import { queuedMessageCounts } from '../composer/queue/message-queue.ts'
import { answerQueues } from '../trays/answer-queue.ts'

/**
 * Returns how many messages and answers from the user are waiting in a chat. These are sent before anything else that
 * would start a turn.
 */
export const pendingUserInput = (sessionId: string): number =>
  queuedMessageCounts.get(sessionId) + answerQueues.get(sessionId).queued.length

export const chatsWithPendingUserInput = (): string[] =>
  [...queuedMessageCounts.chats(), ...answerQueues.chats()].filter((sessionId) => pendingUserInput(sessionId) > 0)

/** Calls the listener whenever the number of waiting messages and answers changes in any chat. */
export function subscribePendingUserInput(listener: () => void): () => void {
  const ends = [queuedMessageCounts.subscribe(listener), answerQueues.subscribe(listener)]
  return () => {
    for (const end of ends) end()
  }
}

export const usePendingUserInput = (sessionId: string) =>
  useSyncExternalStore(subscribePendingUserInput, () => pendingUserInput(sessionId))
