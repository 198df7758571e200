import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { fetchProviderModels, type ProviderModelsResult } from '../../foundation/models/provider-models.ts'

/** What the provider offers. Undefined while it is asked, and without a provider. */
export function useProviderModels(provider: ProviderEntry | undefined): ProviderModelsResult | undefined {
  const { data: [result] = [] } = useRead(
    provider ? ['providers', 'models', provider] : null,
    () => fetchProviderModels([provider!]),
    // What is said of a provider may change while a model of it is chosen.
    { keepsEarlier: true },
  )
  return result?.provider.name === provider?.name ? result : undefined
}
