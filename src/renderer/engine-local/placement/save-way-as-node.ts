import { findMlxNode, mlxNodeDefinition } from '../../../shared/nodes/definitions.ts'
import { uniqueNodeId } from '../../../shared/nodes/names.ts'
import { defaultNodeName, placementWhereLabel } from '../../serving/nodes/naming.ts'
import { refreshNodeStatus } from '../../serving/nodes/node-status.ts'
import { readNodes, refusalsText } from '../../serving/nodes/nodes-client.ts'
import { saveNodeDefinition } from '../../serving/nodes/save-node-definition.ts'
import type { PlacementWay } from '../../serving/placement/placement-ways.ts'
import type { Card } from './card.ts'
import { failureText } from './card-texts.ts'
import type { SaveState } from './card-work.ts'
import { cardMessages as messages } from './messages.ts'
import { wayPlacement } from './way-facts.ts'

/** By the way's key, since another split of the same model is another node. */
export const saveKey = (modelId: string, way: PlacementWay) => `${modelId}\n${way.key}`

async function save({ intl, modelId, goal, macs }: Card, way: PlacementWay): Promise<SaveState> {
  const placement = wayPlacement(way)
  if (!placement) return { kind: 'refused', text: intl.formatMessage(messages.saveNoPlan) }
  const { nodes, config } = await readNodes()
  const known = findMlxNode(nodes, modelId, placement)?.def
  if (known) return { kind: 'saved', id: known.id, name: known.name, already: true }

  const [names, ids] = [nodes.map(({ def }) => def.name), nodes.map(({ def }) => def.id)]
  const name = defaultNodeName(intl, modelId, placementWhereLabel(intl, placement, macs.macs), names)
  const id = uniqueNodeId(name, ids)
  const node = mlxNodeDefinition(id, { name, model: modelId, placement, goal, keepLoaded: false, origin: 'runIt' })
  const result = await saveNodeDefinition(node, config).finally(() => void refreshNodeStatus())
  return result.written
    ? { kind: 'saved', id, name, already: false, startsNewChats: result.startsNewChats }
    : { kind: 'refused', text: refusalsText(result) || intl.formatMessage(messages.refusedUnnamed) }
}

export async function saveWayAsNode(card: Card, way: PlacementWay) {
  const { saveStates } = card.work
  const key = saveKey(card.modelId, way)
  if (saveStates.at(key)?.kind === 'saving') return
  saveStates.put(key, { kind: 'saving' })
  const refused = (error: unknown): SaveState => ({ kind: 'refused', text: failureText(card.intl, error) })
  saveStates.put(key, await save(card, way).catch(refused))
}
