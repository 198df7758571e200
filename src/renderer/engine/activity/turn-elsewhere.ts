import { fireAppEvent } from '../app-event.ts'
import { isAtRest } from '../chat/chat-phase.ts'
import { type ChatSessionSnapshot, chatSessionReader } from '../chat/chat-session-store.ts'
import { cancelPrompt } from '../sessions/prompt.ts'
import { type SessionActivityFlags, sessionActivityOf } from './session-activity.ts'
import { sessionActivityStore } from './session-activity-store.ts'

/** The chat is being answered, but not through this window. */
export interface TurnElsewhere {
  /** The other window; none when the engine works on its own. */
  window?: number
  since: string
}

const flagsOf = (sessionId: string) => sessionActivityOf(sessionActivityStore.getSnapshot(), sessionId)

/** When each chat's last turn of this window began. The engine still tells of it for a moment after its end. */
const ownTurns = new Map<string, string | undefined>()

export const noteOwnTurnEnded = (sessionId: string) => void ownTurns.set(sessionId, flagsOf(sessionId).runningSince)

/** What the activity of a chat means while this window has no turn in it. */
export function turnElsewhereIn(
  sessionId: string,
  { runningSince: since, turnWindow: window }: SessionActivityFlags,
): TurnElsewhere | undefined {
  if (since === undefined || (window === undefined && since === ownTurns.get(sessionId))) return
  return { window, since }
}

export function turnElsewhereOf(sessionId: string): TurnElsewhere | undefined {
  const chat = chatSessionReader.getSnapshot(sessionId)
  if (chat && isAtRest(chat)) return turnElsewhereIn(sessionId, flagsOf(sessionId))
}

/** As far as this window knows by itself. */
export const isFreeHere = (chat: Pick<ChatSessionSnapshot, 'phase' | 'session'> | undefined): boolean =>
  chat?.session !== undefined && isAtRest(chat)

/** Whether the chat can take a prompt now: it is open, and nothing goes on in it, here or elsewhere. */
export function isChatFree(sessionId: string): boolean {
  const chat = chatSessionReader.getSnapshot(sessionId)
  return isFreeHere(chat) && !turnElsewhereOf(sessionId)
}

export async function stopTurnElsewhere(sessionId: string, { window: owner }: TurnElsewhere): Promise<void> {
  if (owner !== undefined) return window.desktopBridge.stopTurnElsewhere(sessionId)
  try {
    await cancelPrompt(sessionId)
  } catch (error) {
    console.error('Failed to stop the background turn:', error)
  }
  fireAppEvent('session-activity-changed')
}
