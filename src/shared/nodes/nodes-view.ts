import type { NodesRead, NodesResidency, ResidencyState, ServedRecord } from '../protocol/nodes.ts'

/** The node facts of one chat. Its last turn is absent until it is read, and null where there was none. */
export interface ChatNodesView {
  read: NodesRead
  residency: NodesResidency
  servedNode?: string | null
  servedRecord?: ServedRecord | null
}

export const residencyOf = ({ nodes }: NodesResidency, nodeId: string): ResidencyState | undefined =>
  nodes.find(({ node }) => node === nodeId)?.residency ?? undefined
