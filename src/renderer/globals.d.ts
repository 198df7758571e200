import type { DesktopBridge, PageConfig } from '../shared/desktop-bridge'

declare global {
  interface Window {
    readonly desktopBridge: DesktopBridge
    readonly appConfig: PageConfig
  }
}
