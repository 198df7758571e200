import type { InitialMessage } from '../engine/app-event.ts'
import type { CurrentChat } from '../engine/sessions/chat-context.tsx'

/**
 * One open chat. Up to ten of them stay mounted, of which at most one is seen.
 *
 * A chat that holds something of the person's (a draft, attachments, queued prompts, an answer not sent yet) says so
 * with `useHoldsWork` of app/open-chats/held-work.ts: such a chat is never closed to make room for another.
 */
export interface ChatPaneProps {
  sessionId: string
  /** Sent once, as soon as the chat is ready; then the pane fires "clear-initial-message". */
  initialMessage?: InitialMessage
  /** The initial message waits in the composer instead. */
  noAutoSubmit?: boolean
  /** Whether this chat is the one that is seen. A hidden chat goes on with its answer and rests otherwise. */
  isActiveSession: boolean
  /** Tells the window's holder of the current chat what this chat is called. */
  setChat: (chat: CurrentChat) => void
}
