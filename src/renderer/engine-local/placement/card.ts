import type { IntlShape } from 'react-intl'
import type { PlacementGoal } from '../../../shared/protocol/mlx-engine/placement.ts'
import type { LeaveToCut } from '../../engine/extension-client/leaves.ts'
import type { CutGuard } from '../../serving/cut-guard/use-cut-guard.tsx'
import type { MacsContextValue } from '../../serving/macs/create-macs.ts'
import type { Engines, ServingEntry } from './way-facts.ts'

/** The card as it was drawn when a button was pressed. An operation keeps to it, whatever is picked meanwhile. */
export interface Card {
  intl: IntlShape
  modelId: string
  goal: PlacementGoal
  engines: Engines
  servingNow: readonly ServingEntry[]
  macs: MacsContextValue
  guard: CutGuard
  /** Answers false when the mount was not taken up; the host then says why. */
  onMountHere: (leave: LeaveToCut, modelId: string) => unknown
  onStopHere: () => unknown
  /** Plans for whatever the card shows by then. */
  planAgain: () => Promise<void>
}
