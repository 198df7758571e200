import { useSecondClock } from '../../../foundation/kit/use-second-clock.ts'
import { useIsChatSeen } from '../run/use-is-chat-seen.ts'

/** The time once a second. It rests while nobody sees the chat that the panel stands in; there need not be one. */
export function usePanelClock(isWanted = true): number {
  const isSeen = useIsChatSeen()
  return useSecondClock(isWanted && isSeen)
}
