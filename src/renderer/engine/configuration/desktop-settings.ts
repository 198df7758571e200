import { type AppSettings, defaultSettings } from '../../../shared/settings.ts'
import { tellChange } from '../reads/reads.ts'
import { useRead } from '../reads/use-read.ts'

/** As it is stored; null where nothing is. */
export const readDesktopSetting = async <K extends keyof AppSettings>(name: K): Promise<AppSettings[K] | null> =>
  (await window.desktopBridge.getSetting(name)) ?? null

/** Whoever shows it follows, in every window. `store` is for a setting that has a channel of its own. */
export async function storeDesktopSetting<K extends keyof AppSettings>(
  name: K,
  value: AppSettings[K],
  store: (value: AppSettings[K]) => Promise<unknown> = (next) => window.desktopBridge.setSetting(name, next),
): Promise<void> {
  await store(value)
  tellChange('setting', name)
}

/** What holds: its default until it is read, and where nothing is stored. */
export function useDesktopSetting<K extends keyof AppSettings>(name: K): AppSettings[K] {
  const { data } = useRead(['setting', name], () => readDesktopSetting(name))
  return data ?? defaultSettings[name]
}
