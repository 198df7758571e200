import { type MacEngineState, modelStateOnMac } from '../../serving/macs/mac-engine-state.ts'
import { areFoldersRead } from '../../serving/macs/mac-facts.ts'
import type { TunedMac } from '../engine/tuned-mac.ts'

export interface ModelSelection {
  macKey: string
  modelId: string
  /** It follows what the Mac serves, until the person picks or edits. */
  isAutomatic: boolean
}

type Known = Pick<TunedMac, 'status' | 'settings' | 'settingsError' | 'folders'>

/** A model with a profile can be tuned before it is there, and one that is not listed yet may be there. */
export const isThere = ({ folders, settings }: Pick<Known, 'folders' | 'settings'>, modelId: string) =>
  !areFoldersRead(folders) ||
  folders.models?.some(({ id }) => id === modelId) ||
  Object.hasOwn(settings?.modelProfiles ?? {}, modelId)

function firstModelToTune({ status, settings, settingsError, folders }: Known) {
  if (status?.state === 'running' && status.modelId) return status.modelId
  // The listing may answer before the settings, and must not take the place of their model.
  if (!settings && !settingsError) return null
  const first = folders.models?.find((model) => model.complete)?.id
  return settings?.modelId && (!first || isThere({ settings, folders }, settings.modelId)) ? settings.modelId : first
}

/** Answers `current` itself for as long as that holds. */
export function followedSelection(
  current: ModelSelection | null,
  macKey: string,
  engine: MacEngineState,
  known: Known,
): ModelSelection | null {
  const here = current?.macKey === macKey ? current : null
  if (here && !here.isAutomatic) return here
  const served = engine.modelId && modelStateOnMac(engine, engine.modelId) ? engine.modelId : null
  const modelId = served ?? (here && isThere(known, here.modelId) ? here.modelId : firstModelToTune(known))
  if (!modelId) return null
  return modelId === here?.modelId ? here : { macKey, modelId, isAutomatic: true }
}
