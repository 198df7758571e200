import type { DesktopBridge, PageConfig } from '../shared/desktop-bridge.ts'

declare global {
  interface Document {
    /** Makes a screen reader announce some text. Missing in older versions of Chromium. */
    ariaNotify?(text: string): void
  }
  interface Window {
    readonly desktopBridge: DesktopBridge
    readonly appConfig: PageConfig
  }
}
