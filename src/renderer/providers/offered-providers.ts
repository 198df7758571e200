import type { ProviderEntry } from '../engine/providers/provider-entry.ts'
import { isCustomProvider, isKnownCloudProvider } from '../engine/providers/provider-names.ts'

/** A model that follows a script. An engine that has one needs no account to be tried out. */
export const PRACTICE_PROVIDER = 'practice'

/** Who answers a chat of the local edition when the person's own machines do not. */
export const isOfferedInLocalEdition = (provider: ProviderEntry) =>
  isKnownCloudProvider(provider.name) || isCustomProvider(provider) || provider.name === PRACTICE_PROVIDER
