import { useContext } from 'react'
import { ChatScopeContext } from '../../../chat/controller/chat-scope.ts'

/** Whether the chat that shows the run is visible. Also true outside of a chat. */
export const useIsChatVisible = () => useContext(ChatScopeContext)?.isActiveSession !== false
