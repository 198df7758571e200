import type { EngineMemorySettings, MlxEngineSettings } from '../../../shared/protocol/mlx-engine/settings.ts'

/**
 * Replaces the memory settings of one panel. Keeps the other panel's settings, and any that only a newer engine knows.
 */
export function replaceMemorySettings(
  settings: MlxEngineSettings,
  keys: readonly string[],
  values: EngineMemorySettings,
): MlxEngineSettings {
  const others = Object.entries(settings.memory).filter(([key]) => !keys.includes(key))
  return { ...settings, memory: { ...Object.fromEntries(others), ...values } }
}
