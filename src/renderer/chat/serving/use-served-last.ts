import { useEffect, useState } from 'react'
import { isRouteChoice } from '../../../shared/nodes/model-target.ts'
import type { ServedRecord } from '../../../shared/protocol/nodes.ts'
import { readServedLast } from '../../serving/nodes/nodes-client.ts'

/** Undefined until it is read, null where no node has answered the chat. */
export type ServedLast = ServedRecord | null | undefined

/** Which node answered the chat's last turn. Only a chat on a node or a strategy has one. */
export function useServedLast(sessionId: string, model: string | undefined, turnInFlight: boolean): ServedLast {
  const [kept, setKept] = useState<{ sessionId: string; record: ServedRecord | null }>()
  const isRoute = isRouteChoice(model)
  useEffect(() => {
    if (!isRoute || turnInFlight) return
    let isCurrent = true
    readServedLast(sessionId).then(
      ({ record }) => isCurrent && setKept({ sessionId, record: record ?? null }),
      () => isCurrent && setKept(undefined),
    )
    return () => {
      isCurrent = false
    }
  }, [isRoute, sessionId, turnInFlight])
  return isRoute && kept?.sessionId === sessionId ? kept.record : undefined
}
