import { uniqueNodeId } from '../../../shared/nodes/names.ts'
import type { NodeDef, NodesConfig } from '../../../shared/protocol/nodes.ts'
import { readNodes } from '../../serving/nodes/nodes-client.ts'
import { saveNodeDefinition } from '../../serving/nodes/save-node-definition.ts'

/** An id that no node of this configuration has, nor one of the pool that may be shown again. */
export const freeNodeId = (name: string, { defs, declined }: NodesConfig) =>
  uniqueNodeId(name, [...defs.map(({ id }) => id), ...declined])

/** Appends a node. Its id is made against the very configuration that is written, so it takes no other node's place. */
export async function saveNewNode(unnamed: Omit<NodeDef, 'id'>) {
  const { config } = await readNodes()
  const definition = { ...unnamed, id: freeNodeId(unnamed.name, config) }
  return { definition, result: await saveNodeDefinition(definition, config) }
}
