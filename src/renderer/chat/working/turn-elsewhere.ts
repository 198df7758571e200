import { useState } from 'react'
import { useSessionActivity } from '../../engine/activity/use-session-activity.ts'
import { fireAppEvent } from '../../engine/app-event.ts'
import { cancelPrompt } from '../../engine/sessions/prompt.ts'
import { useChat } from '../controller/chat-scope.ts'

/** The chat is being answered, but not through this window. */
export interface TurnElsewhere {
  /** The other window; none when the engine works on its own. */
  window?: number
  since: string
}

/** `isBusyHere`: this window has a turn of the chat itself. */
export function useTurnElsewhere(sessionId: string, isBusyHere: boolean): TurnElsewhere | undefined {
  const { runningSince, turnWindow } = useSessionActivity(sessionId)
  // The engine still tells of this window's own turn for a moment after its end.
  const [ownSince, setOwnSince] = useState<string>()
  // A conversation that is still being read may well be answered by another window.
  const isLoading = useChat((chat) => chat.chatState === 'loadingConversation')
  if (isBusyHere && !isLoading && runningSince !== ownSince) setOwnSince(runningSince)
  if (isBusyHere || runningSince === undefined || runningSince === ownSince) return
  return { window: turnWindow, since: runningSince }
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
