import { createContext, type ReactNode, useContext, useEffect, useMemo, useRef, useState } from 'react'
import { extensionKeyFromName } from '../../../shared/extension-key.ts'
import type { UnreadableConfigFile } from '../../../shared/protocol/configuration.ts'
import { onAppEvent } from '../../engine/app-event.ts'
import {
  acpMoveConfigAside,
  acpReadAllConfig,
  acpReadConfig,
  acpRemoveConfig,
  acpUpsertConfig,
} from '../../engine/configuration/config.ts'
import {
  addExtensionConfig,
  listExtensionConfigs,
  removeExtensionConfig,
  setExtensionConfigEnabled,
} from '../../engine/extensions/extension-calls.ts'
import type { ExtensionConfig, ListedExtensionConfig } from '../../engine/extensions/extension-config.ts'
import { listProvidersWithStatus } from '../../engine/providers/provider-calls.ts'
import type { ProviderEntry } from '../../engine/providers/provider-entry.ts'
import { syncBuiltinExtensions } from './builtin-extension-sync.ts'
import { checkBundledMcps } from './bundled-mcps.ts'
import { useEngineRead } from './use-engine-read.ts'

interface ConfigState {
  config: Record<string, unknown>
  providersList: ProviderEntry[]
  extensionsList: ListedExtensionConfig[]
  extensionWarnings: string[]
  /** Files of the configuration that the engine could not read. */
  unreadableFiles: UnreadableConfigFile[]
}

/** Each answers once what it changed has been read again, and rejects with the engine's error. */
interface ConfigOperations {
  /** Learns what another window, or the person's own editor, has made of the files. */
  readConfig: () => Promise<void>
  /** Puts an unreadable file out of the way, and answers where it is now. */
  moveConfigAside: (path: string) => Promise<string>
  upsert: (key: string, value: unknown, isSecret?: boolean) => Promise<void>
  /** Null when it cannot be read, unless errors are asked for. */
  read: (key: string, isSecret?: boolean, options?: { throwOnError?: boolean }) => Promise<unknown>
  remove: (key: string, isSecret: boolean) => Promise<void>
  addExtension: (name: string, config: ExtensionConfig, enabled: boolean) => Promise<void>
  removeExtension: (name: string) => Promise<void>
  setExtensionEnabled: (configKey: string, enabled: boolean) => Promise<void>
  /** What is known already, unless nothing is or `force` asks the engine again. */
  getProviders: (force?: boolean) => Promise<ProviderEntry[]>
  getExtensions: (force?: boolean) => Promise<ListedExtensionConfig[]>
}

/** The engine's configuration as a window sees it, with what changes it. */
export type ConfigContextValue = ConfigState & ConfigOperations

export const ConfigContext = createContext<ConfigContextValue | null>(null)

export function useConfig(): ConfigContextValue {
  const value = useContext(ConfigContext)
  if (!value) throw new Error('useConfig must be used within a ConfigProvider')
  return value
}

const nothingYet: ConfigState = {
  config: {},
  providersList: [],
  extensionsList: [],
  extensionWarnings: [],
  unreadableFiles: [],
}

/** `known` is asked for the newest state, `change` makes it known to the page. */
function createOperations(known: () => ConfigState, change: (news: Partial<ConfigState>) => void) {
  const asked = { config: 0, extensions: 0, providers: 0 }

  /** Counts a read. What is handed to the answer becomes known, unless a newer read of its kind has begun. */
  function begin(kind: keyof typeof asked) {
    const mine = ++asked[kind]
    return (news: Partial<ConfigState>) => {
      if (mine === asked[kind]) change(news)
    }
  }

  async function readConfig() {
    const tell = begin('config')
    const { config, unreadableFiles = [] } = await acpReadAllConfig()
    tell({ config, unreadableFiles })
  }

  async function readExtensions() {
    const tell = begin('extensions')
    const { extensions, warnings = [] } = await listExtensionConfigs()
    tell({ extensionsList: extensions, extensionWarnings: warnings })
    return extensions
  }

  async function readProviders() {
    const tell = begin('providers')
    const providersList = await listProvidersWithStatus()
    tell({ providersList })
    return providersList
  }

  async function prepareExtensions() {
    const { extensions, warnings = [] } = await listExtensionConfigs()
    await syncBuiltinExtensions(extensions)
    await checkBundledMcps(extensions)
    const tell = begin('extensions')
    const prepared = await listExtensionConfigs()
    tell({ extensionsList: prepared.extensions, extensionWarnings: warnings })
  }

  async function reloadAllConfiguration() {
    await readConfig()
    await readProviders().catch((error) => console.error('Failed to load providers:', error))
    await prepareExtensions().catch((error) => console.error('Failed to load extensions:', error))
  }

  async function readAll() {
    await readConfig()
    await readExtensions()
  }

  const operations: ConfigOperations = {
    readConfig,
    async moveConfigAside(path) {
      const movedTo = await acpMoveConfigAside(path)
      await reloadAllConfiguration()
      return movedTo
    },
    async upsert(key, value, isSecret = false) {
      await acpUpsertConfig(key, value, isSecret)
      await readConfig()
    },
    async read(key, isSecret = false, { throwOnError = false } = {}) {
      try {
        return await acpReadConfig(key, isSecret)
      } catch (error) {
        if (throwOnError) throw error
        return null
      }
    },
    async remove(key, isSecret) {
      await acpRemoveConfig(key, isSecret)
      await readConfig()
    },
    async addExtension(_name, config, enabled) {
      await addExtensionConfig(config, enabled)
      await readAll()
    },
    async removeExtension(name) {
      const listed = known().extensionsList.find((extension) => extension.name === name)
      await removeExtensionConfig(listed?.configKey ?? extensionKeyFromName(name))
      await readAll()
    },
    async setExtensionEnabled(configKey, enabled) {
      await setExtensionConfigEnabled(configKey, enabled)
      await readAll()
    },
    async getProviders(force = false) {
      if (!force && known().providersList.length > 0) return known().providersList
      try {
        return await readProviders()
      } catch (error) {
        console.error('Failed to fetch providers:', error)
        return known().providersList
      }
    },
    getExtensions: async (force = false) =>
      force || known().extensionsList.length === 0 ? readExtensions() : known().extensionsList,
  }
  async function load() {
    try {
      await reloadAllConfiguration()
    } catch (error) {
      console.error('Failed to load configuration:', error)
      throw error
    }
  }

  return { operations, readExtensions, load }
}

export function ConfigProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(nothingYet)
  /** The same a moment earlier, for operations that run before the page has been drawn again. */
  const known = useRef(nothingYet)

  const { operations, readExtensions, load } = useMemo(
    () =>
      createOperations(
        () => known.current,
        (news) => {
          known.current = { ...known.current, ...news }
          setState(known.current)
        },
      ),
    [],
  )

  useEngineRead(load, { once: true })

  useEffect(() => {
    const refresh = () => void readExtensions().catch((error) => console.warn('Failed to re-read extensions:', error))
    const endEvents = onAppEvent('message-stream-finished', refresh)
    window.addEventListener('focus', refresh)
    return () => {
      endEvents()
      window.removeEventListener('focus', refresh)
    }
  }, [readExtensions])

  const value = useMemo(() => ({ ...state, ...operations }), [state, operations])
  return <ConfigContext value={value}>{children}</ConfigContext>
}
