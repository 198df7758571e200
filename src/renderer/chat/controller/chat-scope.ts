import { createContext, useContext, useState } from 'react'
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
  /** Sends a prompt and shows the end of the conversation. False when the chat cannot take it now. */
  readonly send: (payload: SubmitPayload) => boolean
  readonly append: Append
  /** Shows the end of the conversation, and follows it from then on. */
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

/** The same for a list that `select` makes anew each time: it stays the same one for as long as its items do. */
export function useChatList<T>(select: (chat: ChatController) => readonly T[]): readonly T[] {
  const [keep] = useState(() => {
    let kept: readonly T[] = []
    return (list: readonly T[]) => {
      const isSame = list.length === kept.length && list.every((item, at) => item === kept[at])
      if (!isSame) kept = list
      return kept
    }
  })
  return useChat((chat) => keep(select(chat)))
}
