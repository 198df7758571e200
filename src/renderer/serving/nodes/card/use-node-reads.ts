// What the cards need beside the node status. Each is asked for by a key of plain text, so that a poll asks for nothing.
import { useEffect, useEffectEvent, useMemo } from 'react'
import type { PlacementGoal } from '../../../../shared/protocol/mlx-engine/placement.ts'
import type { NodeEntry } from '../../../../shared/protocol/nodes.ts'
import type { ProviderStatus } from '../../../../shared/protocol/providers.ts'
import { listProvidersWithStatus, readProviderConnection } from '../../../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../../../engine/providers/provider-entry.ts'
import { readAgain } from '../../../engine/reads/reads.ts'
import { useReadAgainWhen } from '../../../engine/reads/use-read-again-when.ts'
import { type PlacementPlanRead, usePlacementPlan } from '../../placement/use-placement-plan.ts'
import { readLoadHistory } from '../nodes-client.ts'
import type { LoadsRead, Reading } from './node-card-facts.ts'
import { useReading, useReadings } from './use-readings.ts'

export const goalOf = ({ def }: NodeEntry): PlacementGoal => def.goal ?? 'chat'

/** One read for each goal that a placed node has, for all models at once. */
export function useGoalPlans(placed: readonly NodeEntry[], key: string): Record<PlacementGoal, PlacementPlanRead> {
  const ifInUse = (goal: PlacementGoal) => (placed.some((node) => goalOf(node) === goal) ? goal : null)
  const chat = usePlacementPlan(ifInUse('chat'), key)
  const longDocuments = usePlacementPlan(ifInUse('longDocuments'), key)
  const manyRequests = usePlacementPlan(ifInUse('manyRequests'), key)
  return useMemo(() => ({ chat, longDocuments, manyRequests }), [chat, longDocuments, manyRequests])
}

/** By node id; read again when something else serves, since a load has then been measured. */
export function useLoadHistories(placed: readonly NodeEntry[], servingText: string): ReadonlyMap<string, LoadsRead> {
  useReadAgainWhen(servingText, 'load-history')
  const ids = placed.map(({ def }) => def.id)
  const read = async (id: string) => (await readLoadHistory(id)).groups
  return useReadings(ids, (id) => ['load-history', id], read)
}

export const useProvidersWhen = (isWanted: boolean): Reading<readonly ProviderEntry[]> =>
  useReading(isWanted ? ['providers', 'with status'] : null, listProvidersWithStatus)

/**
 * Has the servers of endpoints asked, by their providers' ids: before a chat, nobody else does. One that is not known to
 * be there is asked again when the person comes back, who may have started it.
 */
export function useEndpointChecks(ids: readonly string[]): ReadonlyMap<string, Reading<ProviderStatus | null>> {
  const checks = useReadings(ids, (id) => ['providers', 'connection', id], readProviderConnection)
  const lookAgain = useEffectEvent(() => {
    for (const [id, check] of checks) {
      const status = check.kind === 'read' ? check.value : null
      const isThere = status && !status.connectionError && !status.localServerNotRunning
      if (!isThere) void readAgain('providers', 'connection', id)
    }
  })
  useEffect(() => {
    const look = () => lookAgain()
    window.addEventListener('focus', look)
    return () => window.removeEventListener('focus', look)
  }, [])
  return checks
}
