import { ENGINE_POLL_MS } from '../../../shared/engine-status/engine-snapshot.ts'
import { isRouteChoice } from '../../../shared/nodes/model-target.ts'
import type { ServedRecord } from '../../../shared/protocol/nodes.ts'
import { useRead } from '../../engine-client/reads/use-read.ts'
import { readServedLast } from '../../serving/nodes/nodes-client.ts'
import { useChat } from '../controller/chat-scope.ts'
import { useTurnFinished } from '../controller/turn-finished.ts'
import { hasAnswerBegun } from '../working/turn-rules.ts'

/** Undefined until the record has been read. Null if no node has answered the chat yet. */
export type LastServingNode = ServedRecord | null | undefined

/**
 * Returns the node that is answering the chat, or that answered it last. Returns undefined for chats that don't use a
 * node or a strategy. Polls until the answer begins, because several nodes may be tried in turn.
 */
export function useLastServingNode(
  sessionId: string,
  model: string | undefined,
  turnInFlight: boolean,
): LastServingNode {
  const isRoute = isRouteChoice(model)
  const isAwaited = !useChat(hasAnswerBegun) && turnInFlight
  const { data, error, again } = useRead(
    !isRoute ? null : turnInFlight ? ['served-last', sessionId, 'answer'] : ['served-last', sessionId],
    async () => ({ sessionId, record: (await readServedLast(sessionId)).record ?? null }),
    { keepsEarlier: true, every: isAwaited ? ENGINE_POLL_MS : undefined },
  )
  // A short turn can start and end without being rendered, so the key above may not have changed.
  useTurnFinished(sessionId, () => void again())
  return isRoute && error === undefined && data?.sessionId === sessionId ? data.record : undefined
}
