import type { EngineModel } from '../../../../shared/protocol/mlx-engine/models.ts'

export type PromptLookupLane = { kind: 'mtp' | 'suffix' } | { kind: 'unavailable'; reason: 'hybrid' | (string & {}) }

/**
 * Returns how prompt lookup would run: as part of MTP (multi-token prediction) if the model supports it, and otherwise
 * as suffix decoding, which isn't possible with recurrent layers.
 */
export function promptLookupLane(
  model: Pick<EngineModel, 'hasMtpHead' | 'hybrid' | 'hybridError'>,
  speculative: string,
): PromptLookupLane {
  if (model.hasMtpHead && speculative.trim().toLowerCase() !== 'off') return { kind: 'mtp' }
  if (model.hybrid === false) return { kind: 'suffix' }
  return { kind: 'unavailable', reason: model.hybrid ? 'hybrid' : model.hybridError || '—' }
}
