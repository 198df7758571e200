import { backends } from '../backend/backends.ts'
import { hasTray } from '../engine-monitor/tray/tray-icon.ts'
import { isAppDialogOpen } from '../windows/app-dialog.ts'

/**
 * Whether Vesk keeps running without a window: for an open dialog, for work of its engine, and on macOS for its tray
 * icon.
 */
export const canRunWithoutWindow = (isQuitting = false): boolean =>
  isAppDialogOpen() || (!isQuitting && backends.keepsApplicationOpen()) || (process.platform === 'darwin' && hasTray())
