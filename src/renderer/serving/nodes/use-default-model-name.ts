import { CLOUD_PROVIDER_NAMES, SWARM_PROVIDER } from '../../engine/providers/provider-names.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { useModelAndProvider } from '../../foundation/models/model-and-provider.tsx'
import { predefinedModelAlias } from '../../foundation/models/predefined-models.ts'
import { readProviderMetadata } from '../../foundation/models/provider-metadata.ts'

/** Who answers new chats that were given no node: null when any node does, else the default model of a provider. */
export function useDefaultModelName(): string | null {
  const { currentModel: model, currentProvider: provider } = useModelAndProvider()
  const isOfProvider = provider !== '' && provider !== SWARM_PROVIDER
  const { data } = useRead(isOfProvider ? ['providers', 'metadata', provider] : null, () =>
    readProviderMetadata(provider),
  )
  if (!isOfProvider) return null
  const alias = predefinedModelAlias(model)
  const name = CLOUD_PROVIDER_NAMES[provider] ?? data?.display_name ?? provider
  return alias.toLowerCase() === name.toLowerCase() ? name : `${alias} · ${name}`
}
