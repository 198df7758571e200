import { registerAllowedExtensions } from './allowed-extensions'
import { registerBundledMcps } from './bundled-mcps'
import { registerInstalledApps } from './installed-apps'
import { registerLegalChannels } from './legal-documents'
import { registerLocalNetworkChannels } from './local-network'
import { registerNotificationSettings } from './notification-settings'
import { registerOllamaCheck } from './ollama'
import { registerOverseer } from './overseer'
import { registerSessionImport } from './session-import'

/** What pages reach outside the application's own files. Prevent sleep has its own place in the start-up. */
export function registerSystemChannels(): void {
  registerLocalNetworkChannels()
  registerOverseer()
  registerNotificationSettings()
  registerAllowedExtensions()
  registerBundledMcps()
  registerLegalChannels()
  registerInstalledApps()
  registerOllamaCheck()
  registerSessionImport()
}
