import { useMemo } from 'react'
import { useShowLmStudioFleet } from '../../../serving/pool/use-fleet.ts'
import { assignLanesToNodes } from '../fleet/assign-lanes-to-nodes.ts'
import { nodeLaneHistory } from '../fleet/node-lane-history.ts'
import { useFleetNodeStatus } from '../fleet/use-fleet-node-status.ts'
import type { SwarmRunView } from '../run-view.ts'

const STATUS_INTERVAL_MS = 1500
const NO_STATUS: Record<string, string> = {}

/** What each node of a run is at now, and what it did before. */
export function useFleetView(run: SwarmRunView, now: number, scope: string | undefined) {
  // A run that has ended has no node at work, whatever else these do now.
  const status = useFleetNodeStatus(STATUS_INTERVAL_MS, run.poolNodes, run.inProgress && !run.heartbeatExited)
  const isLmStudioShown = useShowLmStudioFleet()
  const { busyNodes, reportedNodes } = status

  const lanes = useMemo(
    () => ({
      laneSources: [
        run.lanes,
        run.planLanes,
        run.scoutLanes,
        run.contractLanes,
        run.detailLanes,
        run.sliceLanes,
        run.researchLanes,
        run.planningLanes,
        run.fixLanes,
      ].flat(),
      digests: run.activityDigests,
      digestMtimes: run.activityMtimes,
      scope,
      poolNodes: run.poolNodes,
    }),
    [run, scope],
  )
  const grouping = useMemo(
    () => assignLanesToNodes({ ...lanes, pool: run.pool, supervision: run.supervision, now, busyNodes, reportedNodes }),
    [lanes, run, now, busyNodes, reportedNodes],
  )
  const history = useMemo(() => nodeLaneHistory({ ...lanes, now }), [lanes, now])

  const names = [...new Set([...grouping.devices, ...Object.keys(run.deviceNotes.byDevice)])].sort()
  // The same list for the same nodes, by which the rows that show them stay as they are.
  const known = names.join('\n')
  const deviceOrder = useMemo(() => known.split('\n').filter(Boolean), [known])
  return { grouping, history, deviceOrder, status, nodeStatus: isLmStudioShown ? status.nodeStatus : NO_STATUS }
}
