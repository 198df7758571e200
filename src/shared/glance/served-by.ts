import { redactRelayTokens } from '../engine-status/redact-relay-tokens.ts'
import type { GlanceEngine, GlanceServedBy } from './glance-engine.ts'
import type { GlanceServing } from './glance-sessions.ts'

const WAY_OF_MODE = { single: 'single', remote: 'remoteSingle', distributed: 'split', hosting: null } as const

/**
 * Finds the nodes whose model the engine is serving. Only pages know the nodes, so this uses their reports. It ignores
 * reports about another model or another way of serving it.
 */
export function findServingNodes(
  { present, engine, modelId }: Pick<GlanceEngine, 'present' | 'engine' | 'modelId'>,
  servings: readonly GlanceServing[],
): GlanceServedBy | null {
  const kind = WAY_OF_MODE[engine.mode]
  if (!present || !kind || !modelId) return null
  const match = servings
    .filter((serving) => 'way' in serving)
    .find(({ way }) => way.kind === kind && (way.modelId === modelId || way.servedModelId === modelId))
  if (match) return match.nodes.length > 0 ? { nodes: match.nodes } : null
  const failure = servings.find((serving) => 'error' in serving)
  return failure ? { error: redactRelayTokens(failure.error) } : null
}
