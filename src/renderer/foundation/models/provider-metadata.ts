import { listProviderModels, listProvidersWithStatus } from '../../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'

export async function readProviderMetadata(providerName: string): Promise<ProviderEntry['metadata']> {
  const providers = await listProvidersWithStatus()
  const provider = providers.find(({ name }) => name === providerName)
  if (!provider) throw new Error(`No match for provider: ${providerName}`)
  return provider.metadata
}

/** Whether a model thinks before it answers; the fallback where the provider does not say. */
export async function modelReasoningFlag(
  providerId: string,
  modelId: string,
  fallback: boolean | null = null,
): Promise<boolean | null> {
  const models = await listProviderModels(providerId).catch(() => [])
  return models.find(({ id }) => id === modelId)?.reasoning ?? fallback
}
