import type { InitialMessage } from '../../engine/app-event.ts'
import { createKept } from '../kept-by-chat.ts'

/** What a chat was opened for. */
export interface FirstMessage {
  /** Goes as soon as the chat is ready, if nothing has been said in it. */
  initialMessage?: InitialMessage
  /** The message goes into the box instead. */
  noAutoSubmit?: boolean
  /** The chat begins whatever has been said in it: with the message, or else with its newest one again. */
  isToStart?: boolean
}

/** Until the chat's outbox has dealt with it. */
export const firstMessages = createKept<FirstMessage | undefined>(undefined, (first) => first !== undefined)
