import { isAnswering } from '../../engine/chat/chat-phase.ts'
import { chatSessionStore } from '../../engine/chat/chat-session-store.ts'
import { holdSharedLock } from '../../stores/hold-shared-lock.ts'
import { chatsWithPendingUserInput, pendingUserInput, subscribePendingUserInput } from './pending-user-input.ts'

/*
 * Each window has its own queues, and the engine knows of none. So a window holds a shared lock for every chat in which
 * input waits: the other windows see it, and it ends with its window, however that ends.
 */

const lockOf = (sessionId: string) => `pending-user-input:${sessionId}`

/** The last entry has left its queue before the engine has it. */
const isUnderWay = (sessionId: string) =>
  pendingUserInput(sessionId) > 0 || isAnswering(chatSessionStore.getSnapshot(sessionId))

/** Lets the other windows know where input waits in this one. Answers its end. */
export function sharePendingUserInput(): () => void {
  const releases = new Map<string, () => void>()
  const follow = () => {
    for (const [sessionId, release] of releases) {
      if (isUnderWay(sessionId)) continue
      releases.delete(sessionId)
      release()
    }
    for (const sessionId of chatsWithPendingUserInput()) {
      if (!releases.has(sessionId)) releases.set(sessionId, holdSharedLock(lockOf(sessionId)))
    }
  }
  const ends = [subscribePendingUserInput(follow), chatSessionStore.subscribeAny(() => releases.size > 0 && follow())]
  follow()
  return () => {
    for (const end of [...ends, ...releases.values()]) end()
  }
}

export async function isUserInputWaiting(sessionId: string): Promise<boolean> {
  const { held = [], pending = [] } = await navigator.locks.query()
  return [...held, ...pending].some(({ name }) => name === lockOf(sessionId))
}

/** Resolves when no window has input for the chat any more, and says whether one had. */
export const waitForUserInput = async (sessionId: string): Promise<boolean> =>
  (await isUserInputWaiting(sessionId)) && navigator.locks.request(lockOf(sessionId), () => true)
