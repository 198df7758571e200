import type { SwarmLane } from './lane-records.ts'

export interface DeviceNote {
  kind: string
  text: string
  /** Its event's place in the log. */
  seq: number
  /** The time as the engine wrote it. */
  at?: string
}

export interface DeviceNotes {
  byDevice: Record<string, DeviceNote[]>
  /** Those about no single node. */
  fleet: DeviceNote[]
}

/** A supervisor's step that has not ended. */
export interface SupervisionItem {
  kind: 'judge' | 'look'
  taskId: string
  label: string
  sinceMs: number | null
}

export interface NodeAssignment {
  devices: string[]
  workingByDevice: Record<string, SwarmLane>
  alsoRunningByDevice: Record<string, SwarmLane[]>
  /** Steps for which no busy node was free. */
  unattributed: SupervisionItem[]
}

export type NodeHistory = Record<string, { lane: SwarmLane; lastWriteMs: number | null }[]>

export interface FleetNodeStatus {
  nodeStatus: Record<string, string>
  reportedNodes: string[]
  busyNodes: string[]
  mlxNodes: string[]
  /** Those whose engine runs and cannot say how much it serves. */
  busyUnknownNodes: string[]
  busyUnknownReason?: string
}
