import { textOrEmpty } from '../../../shared/checks.ts'
import type { AppSettings } from '../../../shared/settings.ts'
import { readDesktopSetting, storeDesktopSetting } from '../../engine/configuration/desktop-settings.ts'
import { useConfig } from '../../foundation/config/config-provider.tsx'
import type { SettingSource } from './use-setting.ts'

/** A plain key of the engine's configuration. `from` reads what is stored, which is null when nothing is. */
export function useConfigSource<T>(key: string, from: (stored: unknown) => T): SettingSource<T> {
  const { config, read, upsert } = useConfig()
  return {
    key: ['config-key', key],
    // What the window knows already, so that no switch shows its default first and then jumps.
    initial: from(config[key] ?? null),
    read: () => read(key, false, { throwOnError: true }),
    from,
    write: (value) => upsert(key, value, false),
  }
}

/** A member of the desktop's settings. Some have channels of their own, which do at once what was chosen. */
export const desktopSource = <K extends keyof AppSettings>(
  name: K,
  initial: AppSettings[K],
  own: { read?: () => Promise<AppSettings[K]>; write?: (value: AppSettings[K]) => Promise<unknown> } = {},
): SettingSource<AppSettings[K]> => ({
  key: ['setting', name],
  initial,
  read: own.read ?? (() => readDesktopSetting(name)),
  from: (stored) => (stored as AppSettings[K] | null) ?? initial,
  write: (value) => storeDesktopSetting(name, value, own.write),
})

/** A key that holds a text. It is stored trimmed, and an empty one takes the key away. A secret is never read back. */
export function useConfigTextSource(key: string, isSecret = false): SettingSource<string> {
  const { read, upsert, remove } = useConfig()
  return {
    key: ['config-key', key],
    initial: '',
    read: async () => (isSecret ? null : read(key, false, { throwOnError: true })),
    from: textOrEmpty,
    write: (text) => (text.trim() ? upsert(key, text.trim(), isSecret) : remove(key, isSecret)),
    isSecret,
  }
}
