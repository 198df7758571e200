import { liveStatusStore } from '../../../serving/local-engine/live-status-store.ts'
import {
  type CurrentPlacementSpeed,
  currentPlacement,
  currentPlacementSpeed,
} from '../../../serving/placement/current-placement.ts'
import { usePlacementPlans } from '../../../serving/placement/placement-plan-store.ts'
import { useStore } from '../../../stores/use-store.ts'
import type { EngineStateView } from '../tile/describe-engine-state.ts'

/**
 * Returns the measured speed of the model that is being served. Only looks at placement plans that other components
 * have already read, so it causes no request.
 */
export function useCurrentPlacementSpeed({ dist, remote }: EngineStateView): CurrentPlacementSpeed {
  const modelId = useStore(liveStatusStore, (status) => status?.modelId)
  return currentPlacementSpeed(usePlacementPlans(), currentPlacement(dist, remote, modelId))
}
