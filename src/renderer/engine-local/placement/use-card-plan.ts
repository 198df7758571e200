import { useCallback, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { errorText } from '../../../shared/error-text.ts'
import type { ModelPlan, PlacementGoal } from '../../../shared/protocol/mlx-engine/placement.ts'
import type { Mac } from '../../serving/macs/mac.ts'
import { readPlacementPlan } from '../../serving/placement/placement-plan-store.ts'
import { readRemoteSingleStatus } from '../../serving/remote/remote-client.ts'
import { cardMessages as messages } from './messages.ts'

interface PlanRead {
  modelId: string
  plan: ModelPlan | null
  storeErrors: string[]
  planError: string | null
  planning: boolean
}

const unplanned = (modelId: string): PlanRead => ({
  modelId,
  plan: null,
  storeErrors: [],
  planError: null,
  planning: true,
})

/** The model's plan, made again when what serves changes or a Mac goes or comes back. Another model's is never given. */
export function useCardPlan(goal: PlacementGoal, modelId: string, signature: string, macs: readonly Mac[]) {
  const { formatMessage } = useIntl()
  const [read, setRead] = useState(unplanned(modelId))
  const shown = useRef<{ goal: PlacementGoal; modelId: string }>(null)
  const asked = useRef(0)

  const planAgain = useCallback(async () => {
    if (!shown.current) return
    const { goal, modelId } = shown.current
    const number = ++asked.current
    setRead((last) => (last.modelId === modelId ? { ...last, planError: null, planning: true } : unplanned(modelId)))
    readRemoteSingleStatus().catch(() => {})
    const outcome = await readPlacementPlan(goal, modelId).then(
      ({ plans, storeErrors }) => ({ plan: plans[0] ?? null, storeErrors }),
      (error) => ({ planError: errorText(error, formatMessage(messages.planFailed)) }),
    )
    if (number === asked.current) setRead({ ...unplanned(modelId), ...outcome, planning: false })
  }, [formatMessage])

  // On a plan that still counts on a Mac that is gone, "Run" would stop what serves here and then fail.
  const offline = macs.flatMap(({ key, online }) => (online ? [] : key)).join()

  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature and the Macs are there to plan again
  useEffect(() => {
    shown.current = { goal, modelId }
    void planAgain()
    return () => {
      shown.current = null
    }
  }, [goal, modelId, signature, offline, planAgain])

  return { ...(read.modelId === modelId ? read : unplanned(modelId)), planAgain }
}
