import type { ProviderEntry } from '../engine-client/providers/provider-entry.ts'
import { isCustomProvider, isKnownCloudProvider } from '../engine-client/providers/provider-names.ts'

/** A provider with scripted responses, so that users can try Vesk without an account. Not every engine has it. */
export const PRACTICE_PROVIDER = 'practice'

/** Whether the local edition of Vesk offers a provider, as an alternative to the user's own machines. */
export const isOfferedInLocalEdition = (provider: ProviderEntry) =>
  isKnownCloudProvider(provider.name) || isCustomProvider(provider) || provider.name === PRACTICE_PROVIDER
