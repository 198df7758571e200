import { type TurnElsewhere, turnElsewhereIn } from '../../engine/activity/turn-elsewhere.ts'
import { useSessionActivity } from '../../engine/activity/use-session-activity.ts'
import { useChat } from '../controller/chat-scope.ts'

/** `isBusyHere`: this window has a turn of the chat itself. */
export function useTurnElsewhere(sessionId: string, isBusyHere: boolean): TurnElsewhere | undefined {
  const activity = useSessionActivity(sessionId)
  const isStopping = useChat((chat) => chat.queueProcessingBlocked)
  return isBusyHere || isStopping ? undefined : turnElsewhereIn(sessionId, activity)
}
