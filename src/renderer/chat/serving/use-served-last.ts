import { isRouteChoice } from '../../../shared/nodes/model-target.ts'
import type { ServedRecord } from '../../../shared/protocol/nodes.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { readServedLast } from '../../serving/nodes/nodes-client.ts'

/** Undefined until it is read, null where no node has answered the chat. */
export type ServedLast = ServedRecord | null | undefined

/** Which node answered the chat's last turn. Only a chat on a node or a strategy has one. */
export function useServedLast(sessionId: string, model: string | undefined, turnInFlight: boolean): ServedLast {
  const isRoute = isRouteChoice(model)
  const { data, error } = useRead(
    isRoute && !turnInFlight ? ['served-last', sessionId] : null,
    async () => ({ sessionId, record: (await readServedLast(sessionId)).record ?? null }),
    // While a turn runs, the one before it is the last.
    { keepsEarlier: true },
  )
  return isRoute && error === undefined && data?.sessionId === sessionId ? data.record : undefined
}
