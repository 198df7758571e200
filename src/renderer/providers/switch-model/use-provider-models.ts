import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { fetchProviderModels, type ProviderModelsResult } from '../../foundation/models/provider-models.ts'

/** What the provider offers. Undefined while it is asked, and without a provider. */
export function useProviderModels(provider: ProviderEntry | undefined): ProviderModelsResult | undefined {
  const { data } = useRead(provider ? ['providers', 'models', provider] : null, () => fetchProviderModels([provider!]))
  return data?.[0]
}
