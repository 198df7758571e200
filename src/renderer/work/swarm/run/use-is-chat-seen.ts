import { useContext } from 'react'
import { ChatScopeContext } from '../../../chat/controller/chat-scope.ts'

/** Whether the chat that a run is shown in is the one that is seen. There need not be one. */
export const useIsChatSeen = () => useContext(ChatScopeContext)?.isActiveSession !== false
