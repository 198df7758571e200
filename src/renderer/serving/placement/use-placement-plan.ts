import { useEffect, useState } from 'react'
import { errorText } from '../../../shared/error-text.ts'
import type { ModelPlan, PlacementGoal } from '../../../shared/protocol/mlx-engine/placement.ts'
import { planKey, readPlacementPlan } from './placement-plan-store.ts'

export type PlacementPlanRead =
  | { kind: 'idle' }
  | { kind: 'reading' }
  | { kind: 'read'; plans: ReadonlyMap<string, ModelPlan>; storeErrors: string[] }
  | { kind: 'failed'; error: string }

const IDLE: PlacementPlanRead = { kind: 'idle' }
const READING: PlacementPlanRead = { kind: 'reading' }

/** The plans for a goal, by model. A new `refreshKey` plans again while the last result stays on the screen. */
export function usePlacementPlan(
  goal: PlacementGoal | null,
  refreshKey: string,
  modelId?: string | null,
): PlacementPlanRead {
  const [known, setKnown] = useState({ asked: '', read: IDLE })
  const model = modelId ?? ''
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is there to ask again
  useEffect(() => {
    if (!goal) return
    let isWanted = true
    const take = (read: PlacementPlanRead) => isWanted && setKnown({ asked: planKey(goal, model), read })
    readPlacementPlan(goal, model).then(
      ({ plans, storeErrors }) =>
        take({ kind: 'read', plans: new Map(plans.map((plan) => [plan.modelId, plan])), storeErrors }),
      (error) => take({ kind: 'failed', error: errorText(error) }),
    )
    return () => {
      isWanted = false
    }
  }, [goal, model, refreshKey])
  if (!goal) return IDLE
  return known.asked === planKey(goal, model) ? known.read : READING
}
