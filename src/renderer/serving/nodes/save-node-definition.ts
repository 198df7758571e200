import { withNodeDefinition } from '../../../shared/nodes/definitions.ts'
import type { NodeDef, NodesConfig, NodesWriteResult } from '../../../shared/protocol/nodes.ts'
import { readNodes, writeNodesConfig } from './nodes-client.ts'

interface SavedNode extends NodesWriteResult {
  /** The engine pointed new chats at this node, since Auto had nobody to answer them. */
  startsNewChats: boolean
}

/** Writes one node into the given configuration, or into the one that is stored now. */
export async function saveNodeDefinition(definition: NodeDef, basis?: NodesConfig): Promise<SavedNode> {
  const config = basis ?? (await readNodes()).config
  const result = await writeNodesConfig(withNodeDefinition(config, definition))
  const wasAuto = (config.forNewChats?.kind ?? 'auto') === 'auto'
  const after = result.read?.config?.forNewChats
  return {
    ...result,
    startsNewChats: wasAuto && result.written && after?.kind === 'node' && after.id === definition.id,
  }
}
