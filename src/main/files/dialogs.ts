import { dialog, type OpenDialogOptions, type SaveDialogOptions } from 'electron'
import type { Sender } from '../channels.ts'
import { windowOf } from '../reach.ts'

// A dialog belongs to the window that asked, so that it cannot hide behind it.

export function askForFiles(event: Sender, options: OpenDialogOptions) {
  const window = windowOf(event)
  return window ? dialog.showOpenDialog(window, options) : dialog.showOpenDialog(options)
}

export function askWhereToSave(event: Sender, asked: SaveDialogOptions) {
  // Without it, Linux replaces a file that is there already and asks nobody.
  const options = { ...asked, properties: [...(asked.properties ?? []), 'showOverwriteConfirmation' as const] }
  const window = windowOf(event)
  return window ? dialog.showSaveDialog(window, options) : dialog.showSaveDialog(options)
}
