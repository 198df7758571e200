import type { DesktopBridge, PageConfig } from '../shared/desktop-bridge.ts'

declare global {
  interface Window {
    readonly desktopBridge: DesktopBridge
    readonly appConfig: PageConfig
  }
}
