import type { LaneDigest } from '../../../../shared/swarm/lane-digest.ts'
import type { SwarmRunEvent } from '../../../../shared/swarm/run-snapshot.ts'
import type { LaneGroups } from '../lane-records.ts'
import { createLogFold } from '../log-fold.ts'
import { buildLanes } from './build-lanes.ts'
import { createLaneFoldState, foldLaneEvent } from './lane-carry.ts'
import { forgetLiveChannels } from './merge-lane-digest.ts'

const foldLaneCarry = createLogFold({ start: createLaneFoldState, absorb: foldLaneEvent, outputOf: (carry) => carry })

/**
 * Returns the lanes of a run. Between calls, we remember which text of each lane is growing. `scope` is the run's
 * folder, and keeps the lanes of different runs apart.
 */
export const foldRunLanes = (
  events: readonly SwarmRunEvent[],
  digests: Readonly<Record<string, LaneDigest>>,
  scope = '',
): LaneGroups => buildLanes(foldLaneCarry(events), digests, scope)

export const forgetRunLanes = forgetLiveChannels
