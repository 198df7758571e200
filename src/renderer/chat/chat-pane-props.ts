import type { CurrentChat } from '../engine/sessions/chat-context.tsx'

/**
 * One open chat. Up to ten of them stay mounted, of which at most one is seen.
 *
 * A pane can go at any time, so what the person has written in it is kept by the chat: see kept-by-chat.ts.
 */
export interface ChatPaneProps {
  sessionId: string
  /** Whether this chat is the one that is seen. A hidden chat goes on with its answer and rests otherwise. */
  isActiveSession: boolean
  /** Tells the window's holder of the current chat what this chat is called. */
  setChat: (chat: CurrentChat) => void
}
