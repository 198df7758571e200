import { errorText } from '../../../shared/error-text.ts'
import type { NodesRead, NodesResidency, ResidencyState } from '../../../shared/protocol/nodes.ts'
import { reuseIfEqual } from '../../../shared/reuse-if-equal.ts'
import { readNodeResidency, readNodes, readServedLast } from './nodes-client.ts'

export type NodeStatusRead =
  | { kind: 'unread' }
  /** `servedNode` is the node that ran the last turn of the chat that the engine is working for. */
  | { kind: 'read'; read: NodesRead; residency: NodesResidency; servedNode: string | null }
  | { kind: 'failed'; error: string }

/**
 * What to read. "full" reads the definitions of the nodes and which nodes are loaded. "definitions" only reads which
 * nodes are loaded if the definitions have changed.
 */
export type ReadMode = 'definitions' | 'full'

export const UNREAD_NODE_STATUS: NodeStatusRead = { kind: 'unread' }

const readLastNode = (sessionId: string) =>
  readServedLast(sessionId).then(
    ({ record }) => record?.node ?? null,
    () => null,
  )

/**
 * Reads the nodes and what is loaded. Everything that hasn't changed since `known` stays the same object, so that
 * nothing that depends on it is computed again.
 */
export async function readNodeStatus(
  mode: ReadMode,
  known: NodeStatusRead,
  sessionId: string | null,
): Promise<NodeStatusRead> {
  const before = known.kind === 'read' ? known : undefined
  try {
    const answer = await readNodes()
    const read = before ? reuseIfEqual(before.read, answer) : answer
    if (mode === 'definitions' && read === before?.read) return known
    const residency = await readNodeResidency()
    return {
      kind: 'read',
      read,
      residency: before ? reuseIfEqual(before.residency, residency) : residency,
      servedNode: sessionId ? await readLastNode(sessionId) : null,
    }
  } catch (error) {
    return { kind: 'failed', error: errorText(error) }
  }
}

/**
 * Whether a node is being loaded or a switch is pending. If so, the next read has to include which nodes are loaded,
 * because the definitions don't change when a load or a switch ends.
 */
export const areLoadsInFlight = (status: NodeStatusRead) =>
  status.kind === 'read' &&
  (Boolean(status.residency.behindSwitches?.length) ||
    status.residency.nodes.some(({ residency }) => isLoadInProgress(residency)))

const isLoadInProgress = (residency: ResidencyState | undefined) =>
  residency?.kind === 'loading' ||
  residency?.kind === 'waiting' ||
  (residency?.kind === 'alwaysReady' && Boolean(residency.answers?.length))
