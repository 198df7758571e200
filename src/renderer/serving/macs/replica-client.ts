import { askEngine } from '../../engine/extension-client/ask-engine.ts'
import { onMac } from '../local-engine/on-mac.ts'

/** The Macs to which that Mac can copy, and over what. */
export const readReplicaTargets = (nodeId?: string | null) =>
  askEngine('_marlo/unstable/mlxEngine/replicaTargets', onMac(nodeId))

/** The Mac `nodeId` offers the model, and the target begins to pull it. */
export const replicateModel = (modelId: string, targetNodeId: string, nodeId?: string | null) =>
  askEngine('_marlo/unstable/mlxEngine/replicate', { modelId, targetNodeId, ...onMac(nodeId) })

/** Asked of the Mac that receives, as is the cancel. */
export const readReplicaProgress = async (modelId: string, nodeId?: string | null) =>
  (await askEngine('_marlo/unstable/mlxEngine/replicaProgress', { modelId, ...onMac(nodeId) })).progress ?? null

export async function cancelReplica(modelId: string, nodeId?: string | null) {
  await askEngine('_marlo/unstable/mlxEngine/replicaCancel', { modelId, ...onMac(nodeId) })
}
