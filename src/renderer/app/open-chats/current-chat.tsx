import type { ReactNode } from 'react'
import { ChatProvider, NO_CHAT } from '../../engine-client/sessions/chat-context.tsx'
import { createStore } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'

const currentChat = createStore(NO_CHAT)

/** Provides the window's current chat. Every instance of this component provides the same chat. */
export const CurrentChatProvider = ({ contextKey, children }: { contextKey: string; children: ReactNode }) => (
  <ChatProvider chat={useStore(currentChat)} setChat={currentChat.set} contextKey={contextKey}>
    {children}
  </ChatProvider>
)
