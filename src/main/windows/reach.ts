import { BrowserWindow } from 'electron'
import type { Pushes } from '../../shared/channels'
import { push } from '../channels'

export const isWindowAlive = (window: BrowserWindow | null | undefined): window is BrowserWindow =>
  Boolean(window && !window.isDestroyed() && !window.webContents.isDestroyed())

export function sendToWindow<C extends keyof Pushes>(
  window: BrowserWindow | null | undefined,
  channel: C,
  ...values: Parameters<Pushes[C]>
): boolean {
  return isWindowAlive(window) && push(window.webContents, channel, ...values)
}

export const sendToWindows = <C extends keyof Pushes>(
  windows: BrowserWindow[],
  channel: C,
  ...values: Parameters<Pushes[C]>
): number => windows.filter((window) => sendToWindow(window, channel, ...values)).length

export function focusedAppWindow(): BrowserWindow | null {
  const focused = BrowserWindow.getFocusedWindow()
  return isWindowAlive(focused) ? focused : (BrowserWindow.getAllWindows().find(isWindowAlive) ?? null)
}

export const windowOf = (event: { sender: Electron.WebContents }): BrowserWindow | null =>
  BrowserWindow.fromWebContents(event.sender)
