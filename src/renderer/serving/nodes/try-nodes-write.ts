import { errorText } from '../../../shared/error-text.ts'
import type { NodesConfig } from '../../../shared/protocol/nodes.ts'
import { refreshNodeStatus, showWrittenNodes } from './node-status.ts'
import { writeNodesConfig } from './nodes-client.ts'

/** Writes the whole configuration. It answers with the sentences that say why not, or with null when it is written. */
export async function tryNodesWrite(config: NodesConfig, fallback: string): Promise<string[] | null> {
  try {
    const result = await writeNodesConfig(config)
    showWrittenNodes(result)
    const { written, refusals } = result
    if (written) return null
    return refusals.length > 0 ? refusals.map(({ message }) => message) : [fallback]
  } catch (error) {
    return [errorText(error, fallback)]
  } finally {
    refreshNodeStatus()
  }
}
