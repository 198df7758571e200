import type { SessionRecord } from '../../engine/sessions/session-record.ts'
import { useStore } from '../../stores/use-store.ts'
import { useChat, useChatScope } from '../controller/chat-scope.ts'
import { createKept } from '../kept-by-chat.ts'

/** The recipe that the person has trusted for each chat. */
export const acceptedRecipes = createKept<SessionRecord['recipe']>(undefined, () => false)

/** Nothing that waits goes into such a chat: any prompt would run its recipe. A schedule's chat asks nobody. */
export const awaitsTrust = (session: SessionRecord | undefined): boolean =>
  !!session?.recipe && session.session_type !== 'scheduled' && acceptedRecipes.get(session.id) !== session.recipe

export function useAwaitsTrust(): boolean {
  const session = useChat((chat) => chat.session)
  return useStore(acceptedRecipes.of(useChatScope().sessionId), () => awaitsTrust(session))
}
