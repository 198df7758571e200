import { nodeNamesById } from '../../../../shared/nodes/names.ts'
import type { ServedRecord } from '../../../../shared/protocol/nodes.ts'
import { nodeRefOf } from '../../../serving/nodes/node-records.ts'
import { nodeStatusStore, useNodeStatusWhen, useWatchNodeLoads } from '../../../serving/nodes/node-status.ts'
import { readNodes, readServedLast } from '../../../serving/nodes/nodes-client.ts'
import { type LoadingNode, loadingNodeForDelegate } from './delegate.ts'

/** The node that loads a model for a delegate, with its name. Asks only while there is a delegate that works. */
export function useLoadingNode(delegate: string | undefined): (LoadingNode & { name: string }) | undefined {
  const status = useNodeStatusWhen(delegate !== undefined)
  useWatchNodeLoads(delegate !== undefined)
  if (status.kind !== 'read' || delegate === undefined) return
  const found = loadingNodeForDelegate(status.residency.nodes, delegate)
  return found && { ...found, name: nodeRefOf(status.read, found.node).name }
}

/** A chat may hold many delegates: the page's own read names the nodes for all, as long as it knows them. */
async function namesFor({ node, tried }: ServedRecord): Promise<Map<string, string>> {
  const status = nodeStatusStore.get()
  const known = nodeNamesById(status.kind === 'read' ? status.read.nodes : [])
  if (known.has(node) && tried.every((other) => known.has(other.node))) return known
  return readNodes().then(
    ({ nodes }) => nodeNamesById(nodes),
    () => known,
  )
}

/** Which node answered last in a delegate's chat, and what the nodes are called. */
export async function readDelegateServed(sessionId: string) {
  const { record } = await readServedLast(sessionId)
  return record ? { record, names: [...(await namesFor(record))] } : null
}
