import type { NodesConfig } from '../../../shared/protocol/nodes.ts'
import { refreshNodeStatus, showWrittenNodes } from './node-status.ts'
import { writeNodesConfig } from './nodes-client.ts'
import { throwIfNotWritten } from './nodes-not-written-error.ts'

/** Writes the whole configuration, or throws with the engine's objections. */
export async function saveNodesConfig(config: NodesConfig, fallback: string): Promise<void> {
  try {
    const result = await writeNodesConfig(config)
    showWrittenNodes(result)
    throwIfNotWritten(result, fallback)
  } finally {
    refreshNodeStatus()
  }
}
