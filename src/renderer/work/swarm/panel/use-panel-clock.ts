import { useContext } from 'react'
import { ChatScopeContext } from '../../../chat/controller/chat-scope.ts'
import { useSecondClock } from '../../../foundation/kit/use-second-clock.ts'

/** The time once a second. It rests while nobody sees the chat that the panel stands in; there need not be one. */
export function usePanelClock(isWanted = true): number {
  const isSeen = useContext(ChatScopeContext)?.isActiveSession !== false
  return useSecondClock(isWanted && isSeen)
}
