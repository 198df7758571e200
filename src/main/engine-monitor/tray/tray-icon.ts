import type { Tray } from 'electron'

export const trayIcon: { current: Tray | null } = { current: null }

/** On macOS the application stays without a window while its tray icon can bring one back. */
export const hasTray = (): boolean => trayIcon.current !== null
