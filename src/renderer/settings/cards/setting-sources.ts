import type { AppSettings } from '../../../shared/settings.ts'
import { useConfig } from '../../foundation/config/config-provider.tsx'
import type { SettingSource } from './use-setting.ts'

/** A plain key of the engine's configuration. `from` reads what is stored, which is null when nothing is. */
export function useConfigSource<T>(key: string, from: (stored: unknown) => T): SettingSource<T> {
  const { config, read, upsert } = useConfig()
  return {
    name: key,
    // What the window knows already, so that no switch shows its default first and then jumps.
    initial: from(config[key] ?? null),
    read: async () => from(await read(key, false, { throwOnError: true })),
    write: (value) => upsert(key, value, false),
  }
}

/** A member of the desktop's settings. */
export const desktopSource = <K extends keyof AppSettings>(
  key: K,
  initial: AppSettings[K],
): SettingSource<AppSettings[K]> => ({
  name: key,
  initial,
  read: () => window.desktopBridge.getSetting(key),
  write: (value) => window.desktopBridge.setSetting(key, value),
})

/** A key that holds a text. It is stored trimmed, and an empty one takes the key away. A secret is never read back. */
export function useConfigTextSource(key: string, isSecret = false): SettingSource<string> {
  const { read, upsert, remove } = useConfig()
  return {
    name: key,
    initial: '',
    read: async () => {
      const stored = isSecret ? '' : await read(key, false, { throwOnError: true })
      return typeof stored === 'string' ? stored : ''
    },
    write: (text) => (text.trim() ? upsert(key, text.trim(), isSecret) : remove(key, isSecret)),
    isSecret,
  }
}
