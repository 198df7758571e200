import type { DesktopBridge, PageConfig } from '../shared/desktop-bridge.ts'

declare global {
  interface Document {
    /** Has a screen reader say a text. Older Chromiums have none. */
    ariaNotify?(text: string): void
  }
  interface Window {
    readonly desktopBridge: DesktopBridge
    readonly appConfig: PageConfig
  }
}
