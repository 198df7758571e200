// What the cards need beside the node status. Each is asked for by a key of plain text, so that a poll asks for nothing.
import { useEffect, useMemo, useState } from 'react'
import { errorText } from '../../../../shared/error-text.ts'
import type { PlacementGoal } from '../../../../shared/protocol/mlx-engine/placement.ts'
import type { NodeEntry } from '../../../../shared/protocol/nodes.ts'
import { listProvidersWithStatus } from '../../../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../../../engine/providers/provider-entry.ts'
import { type PlacementPlanRead, usePlacementPlan } from '../../placement/use-placement-plan.ts'
import { readLoadHistory } from '../nodes-client.ts'
import { type LoadsRead, READING, type Reading } from './node-card-facts.ts'

export const readingOf = <T>(asked: Promise<T>): Promise<Reading<T>> =>
  asked.then(
    (value) => ({ kind: 'read', value }),
    (error) => ({ kind: 'failed', error: errorText(error) }),
  )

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
  const [loads, setLoads] = useState<ReadonlyMap<string, LoadsRead>>(new Map())
  const idsText = JSON.stringify(placed.map(({ def }) => def.id))
  // biome-ignore lint/correctness/useExhaustiveDependencies: what serves is a reason to read, and no part of the question
  useEffect(() => {
    let isCurrent = true
    for (const id of JSON.parse(idsText) as string[])
      void readingOf(readLoadHistory(id).then(({ groups }) => groups)).then((read) => {
        if (isCurrent) setLoads((known) => new Map(known).set(id, read))
      })
    return () => {
      isCurrent = false
    }
  }, [idsText, servingText])
  return loads
}

export function useProvidersWhen(isWanted: boolean): Reading<readonly ProviderEntry[]> {
  const [providers, setProviders] = useState<Reading<readonly ProviderEntry[]>>(READING)
  useEffect(() => {
    if (!isWanted) return
    let isCurrent = true
    void readingOf(listProvidersWithStatus()).then((read) => isCurrent && setProviders(read))
    return () => {
      isCurrent = false
    }
  }, [isWanted])
  return providers
}
