import { CLOUD_PROVIDER_NAMES } from '../../engine/providers/provider-names.ts'
import { useRead } from '../../engine/reads/use-read.ts'
import { readProviderMetadata } from './provider-metadata.ts'

/** What a provider is called. Nothing until that is known, and its id where nobody can tell. */
export function useProviderName(provider: string | null | undefined): string | undefined {
  const { data, error } = useRead(provider ? ['providers', 'metadata', provider] : null, () =>
    readProviderMetadata(provider!),
  )
  if (!provider) return undefined
  return CLOUD_PROVIDER_NAMES[provider] ?? data?.display_name ?? (error === undefined ? undefined : provider)
}
