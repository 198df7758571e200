import { liveStatusStore } from '../../../serving/local-engine/live-status-store.ts'
import {
  currentPlacement,
  type PlacementSpeedNow,
  placementSpeedNow,
} from '../../../serving/placement/current-placement.ts'
import { usePlacementPlans } from '../../../serving/placement/placement-plan-store.ts'
import { useStore } from '../../../stores/use-store.ts'
import type { EngineStateView } from '../tile/describe-engine-state.ts'

/** How fast what serves now was in its measured runs, as far as the plans that others have read tell it. */
export function useMeasuredRunsNow({ dist, remote }: EngineStateView): PlacementSpeedNow {
  const modelId = useStore(liveStatusStore, (status) => status?.modelId)
  return placementSpeedNow(usePlacementPlans(), currentPlacement(dist, remote, modelId))
}
