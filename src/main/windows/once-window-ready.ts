import type { BrowserWindow } from 'electron'

/**
 * Calls `then` once, as soon as a hidden window has something to show. Under Wayland, a hidden page that paints late
 * never causes `ready-to-show`, so a finished load counts as well.
 */
export function onceWindowReady(window: BrowserWindow, then: () => void): void {
  const { webContents: page } = window
  const present = () => {
    window.off('ready-to-show', present)
    page.off('did-finish-load', present)
    if (!window.isDestroyed()) then()
  }
  window.on('ready-to-show', present)
  page.on('did-finish-load', present)
}
