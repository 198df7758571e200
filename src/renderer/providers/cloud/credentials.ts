import type { ProviderConfigField } from '../../../shared/protocol/providers.ts'
import type { ProviderEntry, ProviderKey } from '../../engine/providers/provider-entry.ts'
import type { ConfigPair } from './openai-endpoint.ts'

/** They run what the person deployed: there is no model to choose. */
const DEPLOYMENT_ONLY_PROVIDERS = ['azure_openai']

export const isDeploymentOnly = ({ name }: ProviderEntry) => DEPLOYMENT_ONLY_PROVIDERS.includes(name)

export const hasCredentials = (provider: ProviderEntry) => provider.credentials_saved || provider.is_configured

/** What signing in sets is not typed. */
export const editableKeys = (provider: ProviderEntry) => provider.metadata.config_keys.filter((key) => !key.oauth_flow)

type Values = Readonly<Record<string, string>>

/** The stored settings that may be shown. */
export function shownSettings(keys: readonly ProviderKey[], stored: readonly ProviderConfigField[]): Values {
  const isPlain = (name: string) => keys.some((key) => key.name === name && !key.secret)
  return Object.fromEntries(
    stored.flatMap(({ key, value }): [string, string][] => (value !== null && isPlain(key) ? [[key, value]] : [])),
  )
}

/**
 * What is sent, and which required settings are missing. A secret that is left blank stays as it is stored; a plain
 * setting that was emptied is sent empty, which clears it.
 */
export function credentialsToSave(
  keys: readonly ProviderKey[],
  typed: Values,
  saved: Values,
  isStored: boolean,
): { fields: ConfigPair[]; missing: string[] } {
  const fields: ConfigPair[] = []
  const missing: string[] = []
  for (const { name, required, secret } of keys) {
    const value = (typed[name] ?? saved[name] ?? '').trim()
    if (value) fields.push({ key: name, value })
    else if (required && !(secret && isStored)) missing.push(name)
    else if (saved[name]) fields.push({ key: name, value })
  }
  return { fields, missing }
}
