import type { EngineMemorySettings, MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'

/** The settings with one panel's memory keys replaced. Those of the other panel, and of a newer engine, stay. */
export function withMemoryKeys(
  settings: MlxEngineSettings,
  keys: readonly string[],
  values: EngineMemorySettings,
): MlxEngineSettings {
  const others = Object.entries(settings.memory).filter(([key]) => !keys.includes(key))
  return { ...settings, memory: { ...Object.fromEntries(others), ...values } }
}
