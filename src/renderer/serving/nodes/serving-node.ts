import { findNode } from '../../../shared/nodes/definitions.ts'
import { isFixedPlacement } from '../../../shared/nodes/placement.ts'
import type { NodeEntry, NodesResidency } from '../../../shared/protocol/nodes.ts'

/** The node that serves now. One that only follows this Mac's engine counts when no placed one does. */
export function servingNodeOf(nodes: readonly NodeEntry[], residency: NodesResidency): NodeEntry | null {
  const serving = residency.nodes.flatMap(({ node, residency: state }) =>
    state?.kind === 'serving' ? (findNode(nodes, node) ?? []) : [],
  )
  return serving.find(({ def }) => isFixedPlacement(def.placement)) ?? serving[0] ?? null
}
