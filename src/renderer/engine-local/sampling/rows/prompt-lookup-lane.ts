import type { EngineModel } from '../../../../shared/protocol/mlx-engine/models.ts'

export type PromptLookupLane = { kind: 'mtp' | 'suffix' } | { kind: 'unavailable'; reason: 'hybrid' | (string & {}) }

/**
 * Prompt lookup runs as part of MTP if the model supports it, and otherwise as suffix decoding. Suffix decoding isn't
 * possible with recurrent layers.
 */
export function promptLookupLane(
  model: Pick<EngineModel, 'hasMtpHead' | 'hybrid' | 'hybridError'>,
  speculative: string,
): PromptLookupLane {
  if (model.hasMtpHead && speculative.trim().toLowerCase() !== 'off') return { kind: 'mtp' }
  if (model.hybrid === false) return { kind: 'suffix' }
  return { kind: 'unavailable', reason: model.hybrid ? 'hybrid' : model.hybridError || '—' }
}
