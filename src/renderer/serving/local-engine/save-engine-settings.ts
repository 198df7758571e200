import type { MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'
import { takeRead, tellOthers } from '../../engine/reads/reads.ts'
import { inTurn } from '../../stores/in-turn.ts'
import { type EngineSettingsUpdate, readEngineSettings, updateEngineSettings } from './engine-client.ts'
import type { MacNodeId } from './on-mac.ts'
import { toEngineSettingsUpdate, withSettingsEdit } from './settings-update.ts'

/** Names the settings of a Mac for whoever shows them. */
export const engineSettingsKey = (nodeId?: MacNodeId) => ['engine-settings', nodeId || null] as const

/** For a change that must hold whatever the screen last saw. Answers the settings as the engine stored them. */
export const changeEngineSettings = (
  change: (stored: MlxEngineSettings) => EngineSettingsUpdate,
  nodeId?: MacNodeId,
): Promise<MlxEngineSettings> =>
  inTurn(`engine-settings:${nodeId ?? ''}`, async () => {
    const stored = await readEngineSettings(nodeId)
    // An answer without settings reads as empty ones, and writing those would wipe the real ones.
    if (!stored.modelsDir && !stored.port) throw new Error('The engine settings could not be read.')
    const saved = await updateEngineSettings(toEngineSettingsUpdate(change(stored)), nodeId)
    takeRead(engineSettingsKey(nodeId), () => saved)
    tellOthers(...engineSettingsKey(nodeId))
    return saved
  })

/**
 * The one way in which a form saves. `before` is what the form was made from and `after` the same with its edit; only the
 * difference is laid over what the Mac has stored by now, so nothing that was saved meanwhile is undone.
 */
export const saveEngineSettings = (before: EngineSettingsUpdate, after: EngineSettingsUpdate, nodeId?: MacNodeId) =>
  changeEngineSettings((stored) => withSettingsEdit(stored, before, after), nodeId)
