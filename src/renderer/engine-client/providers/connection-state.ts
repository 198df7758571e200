import type { ProviderEntry } from './provider-entry.ts'
import { isCustomProvider, isKnownCloudProvider } from './provider-names.ts'

export type ConnectionState = 'failed' | 'not-running' | 'connected' | 'unchecked' | 'not-set-up'

export function providerConnectionState(provider: ProviderEntry): ConnectionState {
  if (provider.connection_error) return 'failed'
  if (provider.local_server_not_running) return 'not-running'
  if (provider.connection_checked) return 'connected'
  const isSetUp = provider.is_configured || provider.credentials_saved || isCustomProvider(provider)
  return isSetUp ? 'unchecked' : 'not-set-up'
}

/**
 * Returns "endpoint" if the user added the provider, "cloud" if it's a cloud provider that Vesk knows, and null for all
 * others.
 */
export function providerKindOf(provider: ProviderEntry): 'endpoint' | 'cloud' | null {
  if (isCustomProvider(provider)) return 'endpoint'
  return isKnownCloudProvider(provider.name) ? 'cloud' : null
}

export const isProviderConfigured = (provider: ProviderEntry) => providerConnectionState(provider) !== 'not-set-up'

/**
 * Compares two providers for sorting. Providers that the engine can't reach come last, and the others keep their order.
 */
export const compareByAvailability = (a: ProviderEntry, b: ProviderEntry) =>
  Number(Boolean(a.unavailable_reason)) - Number(Boolean(b.unavailable_reason))

export function splitProvidersBySetup(providers: readonly ProviderEntry[]) {
  const configured = providers.filter(isProviderConfigured)
  const available = providers.filter((provider) => !isProviderConfigured(provider)).sort(compareByAvailability)
  return { configured, available, count: { configured: configured.length, total: providers.length } }
}
