import { createContext, useContext } from 'react'
import { useStore } from '../../foundation/small/use-store.ts'
import type { ChatController, ChatControllerStore, SubmitPayload } from './chat-controller.ts'

/** Sends a text as a prompt; `answerOn` names the node that is to answer it. False when the chat cannot take it now. */
export type Append = (text: string, options?: { answerOn?: string }) => boolean

/** What everything inside a chat pane reaches without being handed it. */
export interface ChatScope {
  readonly sessionId: string
  /** Whether the person sees this chat. */
  readonly isActiveSession: boolean
  readonly controller: ChatControllerStore
  /** Sends a prompt and shows the end of the conversation. False when the chat cannot take it now. */
  readonly send: (payload: SubmitPayload) => boolean
  readonly append: Append
}

export const ChatScopeContext = createContext<ChatScope | null>(null)

export function useChatScope(): ChatScope {
  const scope = useContext(ChatScopeContext)
  if (!scope) throw new Error('This belongs inside a chat')
  return scope
}

/**
 * What `select` takes from the chat. The component is drawn again only when that changes, so select little, and a plain
 * value or a part of the chat itself: an answer that streams changes `messages` sixty times a second.
 */
export const useChat = <T>(select: (chat: ChatController) => T): T => useStore(useChatScope().controller, select)
