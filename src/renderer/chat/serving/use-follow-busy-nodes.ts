import { chainForModelChoice } from '../../../shared/nodes/predict-route.ts'
import type { NodesRead } from '../../../shared/protocol/nodes.ts'
import { useIsOtherRunning } from '../../engine/activity/use-session-activity.ts'
import { useWatchNodeLoads } from '../../serving/nodes/node-status.ts'

/** Where busy nodes pass work on, who takes the next message changes with what the other chats do. */
export function useFollowBusyNodes(
  sessionId: string,
  isWanted: boolean,
  read: NodesRead | undefined,
  model: string | undefined,
): void {
  const isOtherRunning = useIsOtherRunning(sessionId)
  useWatchNodeLoads(isWanted && isOtherRunning && !!read && chainForModelChoice({ read }, model)?.when === 'overflow')
}
