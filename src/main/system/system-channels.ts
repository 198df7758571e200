import { registerAllowedExtensions } from './allowed-extensions.ts'
import { registerBundledMcps } from './bundled-mcps.ts'
import { registerInstalledApps } from './installed-apps.ts'
import { registerLegalChannels } from './legal-documents.ts'
import { registerLocalNetworkChannels } from './local-network.ts'
import { registerNotificationSettings } from './notification-settings.ts'
import { registerOllamaCheck } from './ollama.ts'
import { registerOverseer } from './overseer.ts'
import { registerSessionImport } from './session-import.ts'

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
