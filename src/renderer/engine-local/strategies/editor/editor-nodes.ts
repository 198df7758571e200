import type { NodeEntry } from '../../../../shared/protocol/nodes.ts'
import type { NodeCardState } from '../../../serving/nodes/card/node-card-state.ts'
import type { NodeLoadFacts, NodeNames } from '../role-chain-texts.ts'

/** The nodes that the user can choose for a role, and what is known about each of them. */
export interface EditorNodes {
  nodes: readonly NodeEntry[]
  names: NodeNames
  glanceOf: (node: NodeEntry) => NodeCardState
  loadFactsOf: (nodeId: string) => NodeLoadFacts
}
