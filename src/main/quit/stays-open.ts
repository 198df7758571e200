import { backends } from '../backend/backends.ts'
import { hasTray } from '../engine-monitor/tray/tray-icon.ts'
import { anyAppDialogOpen } from '../windows/app-dialog.ts'

/** Without a window Vesk goes on for an open question, for work that its engine still does, and on macOS for its tray icon. */
export const staysWithoutWindow = (isQuitting = false): boolean =>
  anyAppDialogOpen() || (!isQuitting && backends.keepsApplicationOpen()) || (process.platform === 'darwin' && hasTray())
