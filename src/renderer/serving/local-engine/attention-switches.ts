import type { AttentionSettings } from '../../../shared/protocol/mlx-engine/settings.ts'

export const ATTENTION_SWITCHES = ['splitkDecode', 'qsaPinLift', 'blockSparsePrefill', 'fusedPrefill'] as const
export type AttentionSwitch = (typeof ATTENTION_SWITCHES)[number]

/** Null follows the engine's default. */
type AttentionSwitches = Record<AttentionSwitch, boolean | null>

type Attention = AttentionSettings | null | undefined

export const attentionSwitchesOf = (attention: Attention) =>
  Object.fromEntries(ATTENTION_SWITCHES.map((key) => [key, attention?.[key] ?? null])) as AttentionSwitches

export const effectiveSwitch = (
  draft: AttentionSwitches,
  defaults: AttentionSettings['defaults'],
  key: AttentionSwitch,
) => draft[key] ?? defaults?.[key] ?? false

export const setSwitchesOnly = (switches: AttentionSwitches): AttentionSettings =>
  Object.fromEntries(ATTENTION_SWITCHES.flatMap((key) => (switches[key] === null ? [] : [[key, switches[key]]])))

/** The defaults are the engine's to report, and are never written back. */
export const attentionForWrite = (attention: Attention) => setSwitchesOnly(attentionSwitchesOf(attention))
