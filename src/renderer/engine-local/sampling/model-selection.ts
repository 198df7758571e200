import { type MacEngineState, modelStateOnMac } from '../../serving/macs/mac-engine-state.ts'
import type { TunedMac } from '../engine/tuned-mac.ts'

export interface ModelSelection {
  macKey: string
  modelId: string
  /** It follows what the Mac serves, until the person picks or edits. */
  isAutomatic: boolean
}

type Known = Pick<TunedMac, 'status' | 'settings' | 'settingsError' | 'models'>

function firstModelToTune({ status, settings, settingsError, models }: Known) {
  if (status?.state === 'running' && status.modelId) return status.modelId
  // The listing may answer before the settings, and must not take the place of their model.
  if (!settings && !settingsError) return null
  return settings?.modelId || models?.find((model) => model.complete)?.id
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
  const modelId = served ?? here?.modelId ?? firstModelToTune(known)
  if (!modelId) return null
  return modelId === here?.modelId ? here : { macKey, modelId, isAutomatic: true }
}
