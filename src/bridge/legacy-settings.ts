import { tryParseJson } from '../shared/parse-json.ts'
import type { AppSettings } from '../shared/settings.ts'

const parseOneOf =
  (...allowed: string[]) =>
  (text: string) =>
    allowed.includes(text) ? text : undefined
const parseFlag = (text: string) => text === 'true'

/**
 * Settings that older versions kept in the page's local storage. A value there is used until the setting is saved
 * again.
 */
const legacySettings: { [K in keyof AppSettings]?: { key: string; read: (text: string) => unknown } } = {
  theme: { key: 'theme', read: parseOneOf('dark', 'light') },
  useSystemTheme: { key: 'use_system_theme', read: parseFlag },
  responseStyle: { key: 'response_style', read: (text) => text },
  showPricing: { key: 'show_pricing', read: parseFlag },
  seenAnnouncementIds: { key: 'seenAnnouncementIds', read: tryParseJson },
  edition: { key: 'edition', read: parseOneOf('local', 'standard') },
}

export function readLegacySetting(storage: Storage, setting: keyof AppSettings): unknown {
  const mirror = legacySettings[setting]
  const text = mirror && storage.getItem(mirror.key)
  return typeof text === 'string' ? mirror?.read(text) : undefined
}

export function removeLegacySetting(storage: Storage, setting: keyof AppSettings): void {
  const mirror = legacySettings[setting]
  if (mirror) storage.removeItem(mirror.key)
}
