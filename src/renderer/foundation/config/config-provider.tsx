import { createContext, useContext } from 'react'
import type { UnreadableConfigFile } from '../../../shared/protocol/configuration.ts'
import type { ExtensionConfig, ListedExtensionConfig } from '../../engine/extensions/extension-config.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'

/** The engine's configuration as a window sees it, with what changes it. */
export interface ConfigContextValue {
  config: Record<string, unknown>
  providersList: ProviderEntry[]
  extensionsList: ListedExtensionConfig[]
  extensionWarnings: string[]
  unreadableFiles: UnreadableConfigFile[]
  moveConfigAside: (path: string) => Promise<string>
  upsert: (key: string, value: unknown, isSecret?: boolean) => Promise<void>
  read: (key: string, isSecret?: boolean, options?: { throwOnError?: boolean }) => Promise<unknown>
  remove: (key: string, isSecret: boolean) => Promise<void>
  addExtension: (name: string, config: ExtensionConfig, enabled: boolean) => Promise<void>
  removeExtension: (name: string) => Promise<void>
  setExtensionEnabled: (configKey: string, enabled: boolean) => Promise<void>
  getProviders: (force?: boolean) => Promise<ProviderEntry[]>
  getExtensions: (force?: boolean) => Promise<ListedExtensionConfig[]>
}

export const ConfigContext = createContext<ConfigContextValue | null>(null)

export function useConfig(): ConfigContextValue {
  const value = useContext(ConfigContext)
  if (!value) throw new Error('useConfig must be used within a ConfigProvider')
  return value
}
