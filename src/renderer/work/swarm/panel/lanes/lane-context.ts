import type { TextContext } from '../../../../foundation/kit/reveal-text-dialog.tsx'
import { nodeOfDevice } from '../../fleet/node-of-device.ts'
import type { SwarmLane } from '../../lane-records.ts'

/** Where a text of a lane belongs, for the dialog that shows the whole of it. */
export const laneContext = ({ taskId, phase, device }: SwarmLane): TextContext[] => [
  { label: 'task', value: taskId },
  ...(phase ? [{ label: 'phase', value: phase }] : []),
  { label: 'node', value: nodeOfDevice(device) },
]
