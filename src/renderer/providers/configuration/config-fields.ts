import type { ProviderConfigField } from '../../../shared/protocol/providers.ts'
import { saveProviderConfig } from '../../engine/providers/provider-calls.ts'
import type { ProviderEntry, ProviderKey } from '../../engine/providers/provider-entry.ts'
import { CONFIG_KEY_LABELS, configKeyTitle } from '../../foundation/kit/config-key-labels.ts'
import { defaultProviderSetupFormMessages as messages } from './messages.ts'

/** What is known of one setting of a provider. */
export interface ConfigFieldValue {
  /** What the person typed, or the setting's default. */
  value?: string
  /** What the engine has stored. Of a secret only a mask is known. */
  serverValue?: string | { maskedValue: string }
}

export type ConfigFieldValues = Readonly<Record<string, ConfigFieldValue>>

export const isBooleanKey = ({ default: value }: ProviderKey) =>
  value !== null && ['true', 'false'].includes(value.toLowerCase())

/** The settings that a provider cannot do without come first; the others are options. */
export function splitKeys(keys: readonly ProviderKey[]): { primary: ProviderKey[]; secondary: ProviderKey[] } {
  const isPrimary = (key: ProviderKey) => key.primary || (key.required && key.default === null)
  const primary = keys.filter(isPrimary)
  if (primary.length === 0) return { primary: [...keys], secondary: [] }
  return { primary, secondary: keys.filter((key) => !isPrimary(key)) }
}

/** Adds what the engine has stored. What was typed before stays. */
export function withStoredValues(
  known: ConfigFieldValues,
  keys: readonly ProviderKey[],
  stored: readonly ProviderConfigField[],
): ConfigFieldValues {
  const loaded = keys.map((key): [string, ConfigFieldValue] => {
    const { value: entered, serverValue: earlier } = known[key.name] ?? {}
    // A default that only held the place gives way to what was stored meanwhile.
    const typed = earlier === undefined && entered === key.default ? undefined : entered
    const field = stored.find((candidate) => candidate.key === key.name)
    if (field?.isSet && field.value !== null) {
      const serverValue = key.secret ? { maskedValue: field.value } : field.value
      return [key.name, { ...(typed !== undefined && { value: typed }), serverValue }]
    }
    const value = typed ?? key.default ?? undefined
    return [key.name, value === undefined ? {} : { value }]
  })
  return { ...known, ...Object.fromEntries(loaded) }
}

/**
 * Whether the stored values have been added. Until then nothing may be saved: the defaults would take their place, and
 * the key of a company's own server would go to the maker's.
 */
export const areStoredValuesKnown = (keys: readonly ProviderKey[], values: ConfigFieldValues) =>
  keys.every(({ name }) => name in values)

export function shownValue({ secret }: ProviderKey, { value, serverValue }: ConfigFieldValue = {}): string {
  if (value !== undefined) return value
  return !secret && typeof serverValue === 'string' ? serverValue : ''
}

/**
 * What a form sends of each setting: what was typed, else what is stored. A field that was emptied over a stored value
 * sends the empty text, which clears it. A secret that nobody typed is not sent, and so it stays.
 */
export function valuesToSave(keys: readonly ProviderKey[], values: ConfigFieldValues): Record<string, string> {
  return Object.fromEntries(
    keys.flatMap(({ name }): [string, string][] => {
      const { value, serverValue } = values[name] ?? {}
      if (value) return [[name, value]]
      return typeof serverValue === 'string' ? [[name, value ?? serverValue]] : []
    }),
  )
}

/** The required settings that would be empty after a save. */
export function missingKeys(keys: readonly ProviderKey[], values: ConfigFieldValues): string[] {
  const sent = valuesToSave(keys, values)
  const hasSecret = (name: string) => typeof values[name]?.serverValue === 'object'
  return keys
    .filter(({ name, required }) => required && !sent[name]?.trim() && !hasSecret(name))
    .map(({ name }) => name)
}

/** Sends the values, and the defaults of settings that have none. */
export async function saveProviderConfigValues(
  provider: ProviderEntry,
  values: Readonly<Record<string, string>>,
): Promise<void> {
  const fields = provider.metadata.config_keys.flatMap(({ name, default: fallback }) => {
    const value = values[name] ?? (fallback || undefined)
    return value === undefined ? [] : { key: name, value }
  })
  await saveProviderConfig(provider.name, fields)
}

const providerPrefix = (providerId: string) => `${providerId.toUpperCase().replace('-', '_')}_`

export function booleanLabel(providerId: string, key: string): string {
  const prefix = providerPrefix(providerId)
  return configKeyTitle(key.startsWith(prefix) ? key.slice(prefix.length) : key)
}

type Text = (typeof messages)['apiKeyLabel']

/** A text of ours, or else the words of the key, beside which the key itself is shown. */
export function fieldLabel(providerId: string, key: string): { text: string | Text; key?: string } {
  const known = CONFIG_KEY_LABELS[key]
  if (known) return { text: known }
  const name = key.toLowerCase()
  if (name.includes('api_key')) return { text: messages.apiKeyLabel }
  if (name.includes('api_url') || name.includes('host')) return { text: messages.apiHostLabel }
  if (name.includes('models')) return { text: messages.modelsLabel }
  return { text: booleanLabel(providerId, key.toUpperCase()), key }
}

const ENTERPRISE_EXAMPLES: Record<string, string> = {
  GITHUB_COPILOT_HOST: 'github.example.com',
  GITHUB_COPILOT_CLIENT_ID: 'Iv1.xxxxxxxxxxxxxxxx',
  GITHUB_COPILOT_TOKEN_URL: 'https://github.example.com/api/copilot_internal/v2/token',
}

export function fieldPlaceholder(key: ProviderKey, { serverValue }: ConfigFieldValue = {}): string | Text {
  if (key.secret && typeof serverValue === 'object') return serverValue.maskedValue
  const given = key.default || ENTERPRISE_EXAMPLES[key.name]
  if (given) return given
  const name = key.name.toLowerCase()
  if (name.includes('api_key')) return messages.apiKeyPlaceholder
  if (name.includes('api_url') || name.includes('host')) return messages.apiHostPlaceholder
  if (name.includes('models')) return messages.modelsPlaceholder
  const words = key.name.replaceAll('_', ' ')
  return words.charAt(0).toUpperCase() + words.slice(1)
}
