import { AttentionSettings, MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'
import type { MlxEngineStatus, ServingIntentEntry } from '../../../shared/protocol/mlx-engine/status.ts'
import { boolean, map, maybe, record } from '../../../shared/protocol/schema.ts'
import { askEngine, askEngineToCut } from '../../engine/extension-client/ask-engine.ts'
import type { LeaveToCut } from '../../engine/extension-client/leaves.ts'
import { createLatest } from '../../stores/latest.ts'
import { MlxMountRefusedError } from './engine-errors.ts'
import { keepLiveStatus } from './live-status-store.ts'
import { noteStart } from './mount-pick.ts'
import { type MacNodeId, onMac } from './on-mac.ts'

const ownStatus = createLatest(keepLiveStatus)

/** With `fitModelId` the engine also judges whether that model would fit. */
export function readEngineStatus(nodeId?: MacNodeId, fitModelId?: string | null): Promise<MlxEngineStatus> {
  const params = { ...(fitModelId && { fitModelId }), ...onMac(nodeId) }
  const read = async () => (await askEngine('_marlo/unstable/mlxEngine/status', params)).status
  return nodeId ? read() : ownStatus.ask(read)
}

export async function mountModel(leave: LeaveToCut, modelId: string, nodeId?: MacNodeId): Promise<void> {
  const { refusal } = await askEngineToCut(leave, '_marlo/unstable/mlxEngine/mount', { modelId, ...onMac(nodeId) })
  if (refusal) throw new MlxMountRefusedError(refusal)
  if (!nodeId) noteStart(modelId)
}

export async function unmountModel(leave: LeaveToCut, nodeId?: MacNodeId): Promise<void> {
  await askEngineToCut(leave, '_marlo/unstable/mlxEngine/unmount', onMac(nodeId))
}

/** The attention defaults stay as they were sent: a switch that they do not name is one that this engine lacks. */
const SettingsAnswer = record({
  settings: record({
    ...MlxEngineSettings.fields,
    attention: maybe(record({ ...AttentionSettings.fields, defaults: maybe(map(boolean)) })),
  }),
})

export const readEngineSettings = async (nodeId?: MacNodeId): Promise<MlxEngineSettings> =>
  (await askEngine('_marlo/unstable/mlxEngine/settingsRead', onMac(nodeId), SettingsAnswer)).settings

/** What is written: an engine that reported no `memory` is sent none. */
export type EngineSettingsUpdate = Omit<MlxEngineSettings, 'memory'> & Partial<Pick<MlxEngineSettings, 'memory'>>

/** Replaces the whole record. Screens save through `saveEngineSettings`, which undoes nobody else's change. */
export const updateEngineSettings = async (
  settings: EngineSettingsUpdate,
  nodeId?: MacNodeId,
): Promise<MlxEngineSettings> =>
  (await askEngine('_marlo/unstable/mlxEngine/settingsUpdate', { settings, ...onMac(nodeId) }, SettingsAnswer)).settings

/** What served when Vesk ended, and whether the person wants it back at a launch. */
export interface ServingIntent {
  intent: ServingIntentEntry | null
  error: string | null
  restoreAtLaunch: boolean
}

export async function readServingIntent(atLaunch = false): Promise<ServingIntent> {
  const answer = await askEngine('_marlo/unstable/mlxEngine/servingIntent', atLaunch ? { atLaunch } : {})
  return {
    intent: answer.intent ?? null,
    error: answer.error ?? null,
    restoreAtLaunch: answer.restoreAtLaunch === true,
  }
}
