import type { BrowserWindow } from './browser-window.ts'

let focused: BrowserWindow | null = null

/** The window that the person works in; none while they are in another application. */
export const focusedWindow = (): BrowserWindow | null => focused

export function setFocusedWindow(window: BrowserWindow | null): void {
  focused = window
}
