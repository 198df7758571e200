import type { NodeEntry } from '../../../../shared/protocol/nodes.ts'
import type { NodeCardState } from '../../../serving/nodes/card/node-card-state.ts'
import type { NodeLoadFacts, NodeNames } from '../role-chain-texts.ts'

/** The nodes that a role's chain is made of, and what is known of each. */
export interface EditorNodes {
  nodes: readonly NodeEntry[]
  names: NodeNames
  glanceOf: (node: NodeEntry) => NodeCardState
  loadFactsOf: (nodeId: string) => NodeLoadFacts
}
