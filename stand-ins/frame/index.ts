import { EventEmitter } from 'node:events'
import { app } from './app'
import { openControl } from './control'

export { app } from './app'
export { BaseWindow } from './base-window'
export { BrowserWindow } from './browser-window'
export { dialog } from './dialog'
export { globalShortcut } from './global-shortcut'
export { ipcMain } from './ipc-main'
export { Menu, MenuItem } from './menu'
export { nativeImage } from './native-image'
export { nativeTheme } from './native-theme'
export { net } from './net'
export { Notification } from './notification'
export { powerMonitor, powerSaveBlocker } from './power'
export { safeStorage } from './safe-storage'
export { screen } from './screen'
export { protocol, session } from './session'
export { shell } from './shell'
export { Tray } from './tray'
export { WebContents as webContents } from './web-contents'
export { WebContentsView } from './web-contents-view'
/** `electron-updater` tells it that an update is about to be installed. */
export const autoUpdater = new EventEmitter()

if (process.env.VESK_FRAME_CONTROL) openControl(process.env.VESK_FRAME_CONTROL)
// A second launch never gets ready: it hands over its arguments, and needs no viewer.
if (process.env.VESK_VIEWER) void app.whenReady().then(async () => (await import('./viewer/server')).openViewer())
