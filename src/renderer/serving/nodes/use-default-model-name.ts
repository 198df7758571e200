import { SWARM_PROVIDER } from '../../engine-client/providers/provider-names.ts'
import { useModelAndProvider } from '../../foundation/models/model-and-provider.tsx'
import { predefinedModelAlias } from '../../foundation/models/predefined-models.ts'
import { useProviderName } from '../../foundation/models/use-provider-name.ts'

/** Returns the name of a provider's default model, if new chats use that. Null if new chats may go to any node. */
export function useDefaultModelName(): string | null {
  const { currentModel: model, currentProvider: provider } = useModelAndProvider()
  const isOfProvider = provider !== '' && provider !== SWARM_PROVIDER
  const name = useProviderName(isOfProvider ? provider : null) ?? provider
  if (!isOfProvider) return null
  const alias = predefinedModelAlias(model)
  return alias.toLowerCase() === name.toLowerCase() ? name : `${alias} · ${name}`
}
