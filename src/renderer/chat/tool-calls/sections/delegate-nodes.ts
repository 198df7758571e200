import type { IntlShape } from 'react-intl'
import type { NodeResidencyEntry, ServedRecord } from '../../../../shared/protocol/nodes.ts'
import { getEngineClient } from '../../../engine/connection/engine-connection.ts'
import { createPolledStore } from '../../../stores/polled-store.ts'
import { usePolledSnapshot } from '../../../stores/use-polled-snapshot.ts'
import { loadPhaseMessages as messages } from '../messages.ts'
import { type LoadingNode, loadingNodeForDelegate } from './delegate.ts'

const EVERY_MS = 2000

interface NodeStatus {
  names: Record<string, string>
  residency: NodeResidencyEntry[]
}

async function readNodeNames(): Promise<Record<string, string>> {
  const { marlo } = await getEngineClient()
  const { nodes } = await marlo.nodesRead_unstable()
  return Object.fromEntries(nodes.map(({ def: { id, name } }) => [id, name]))
}

const nodeStatus = createPolledStore<NodeStatus>(
  async () => {
    const { marlo } = await getEngineClient()
    const [names, { nodes }] = await Promise.all([readNodeNames(), marlo.nodesResidency_unstable()])
    return { names, residency: nodes }
  },
  { what: 'the nodes' },
)

/** The node that loads a model for a delegate, with its name. Asks only while there is a delegate that works. */
export function useLoadingNode(delegate: string | undefined): (LoadingNode & { name: string }) | undefined {
  const status = usePolledSnapshot(nodeStatus, delegate === undefined ? null : { intervalMs: EVERY_MS })?.value
  const found = status && delegate !== undefined ? loadingNodeForDelegate(status.residency, delegate) : undefined
  return found && { ...found, name: status!.names[found.node] || found.node }
}

/** Which node answered last in a chat, and what the nodes are called. */
export async function readServedLast(
  sessionId: string,
): Promise<{ record: ServedRecord; names: Record<string, string> } | undefined> {
  const { marlo } = await getEngineClient()
  const { record } = await marlo.nodesServedLast_unstable({ sessionId })
  return record ? { record, names: await readNodeNames().catch(() => ({})) } : undefined
}

const phases: Record<string, { id: string; defaultMessage: string }> = {
  waitingForLoad: messages.phaseWaitingForLoad,
  makingRoom: messages.makingRoom,
  starting: messages.startingEngine,
  loading: messages.loadingWeights,
  warming: messages.warming,
}

/** How far the loading of a model is. */
export function loadPhaseLabel({ formatMessage }: IntlShape, phase: string | null | undefined): string {
  if (!phase) return formatMessage(messages.phaseUnnamed)
  return Object.hasOwn(phases, phase) ? formatMessage(phases[phase]!) : phase
}
