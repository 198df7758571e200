import { createContext, useContext, useState } from 'react'
import type { ChatMessage, Messages } from '../../engine/chat/chat-message.ts'
import type { Store } from '../../stores/create-store.ts'
import { useStore } from '../../stores/use-store.ts'
import type { Outbox } from '../waiting/outbox.ts'
import type { ChatController, ChatControllerStore, SubmitPayload } from './chat-controller.ts'

/** Sends a text as a prompt; `answerOn` names the node that is to answer it. False when the chat cannot take it now. */
export type Append = (text: string, options?: { answerOn?: string }) => boolean

/** What everything inside a chat pane reaches without being handed it. */
export interface ChatScope {
  readonly sessionId: string
  /** Whether the person sees this chat. */
  readonly isActiveSession: boolean
  readonly controller: ChatControllerStore
  readonly outbox: Outbox
  /** Sends a prompt and shows the end of the conversation, as a button does. False when the chat cannot take it now. */
  readonly send: (payload: SubmitPayload) => boolean
  readonly append: Append
  /** Shows the end of the conversation, and follows it from then on. Who pressed a button for that can write on. */
  readonly showLatest: () => void
  /** The corner of the top band in which the rail shows its pills. */
  readonly pillCorner: Store<HTMLElement | null>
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

/** The messages that pass a test, which is always the same one. The list stays the same for as long as its items do. */
export function useMessagesThat(test: (message: ChatMessage) => unknown): Messages {
  const [select] = useState(() => {
    let seen: Messages = []
    let kept: Messages = []
    return ({ messages }: ChatController) => {
      if (messages === seen) return kept
      // While an answer streams only the end is new, and only the end is looked at.
      let same = 0
      while (same < seen.length && messages[same] === seen[same]) same++
      const gone = seen.slice(same).filter(test)
      const come = messages.slice(same).filter(test)
      seen = messages
      if (gone.length !== come.length || gone.some((message, at) => message !== come[at]))
        kept = [...kept.slice(0, kept.length - gone.length), ...come]
      return kept
    }
  })
  return useChat(select)
}
