import { isFreeHere, type TurnElsewhere, turnElsewhereIn } from '../../engine/activity/turn-elsewhere.ts'
import { useSessionActivity } from '../../engine/activity/use-session-activity.ts'
import { isAtRest } from '../../engine/chat/chat-phase.ts'
import { useChat, useChatScope } from '../controller/chat-scope.ts'

/** The turn that others run in the chat. */
export function useTurnElsewhere(): TurnElsewhere | undefined {
  const { sessionId } = useChatScope()
  const activity = useSessionActivity(sessionId)
  return useChat(isAtRest) ? turnElsewhereIn(sessionId, activity) : undefined
}

/** As `isChatFree` says it, for what is drawn. */
export function useChatFree(): boolean {
  const isFree = useChat(isFreeHere)
  return useTurnElsewhere() === undefined && isFree
}
