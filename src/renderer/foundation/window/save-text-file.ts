import type { SaveDialogRequest } from '../../../shared/channels.ts'
import { demand } from '../../../shared/demand.ts'

/** A name that the save dialog cannot take for a path. */
export const asFileName = (name: string) => name.replace(/[/\\:]/g, '-')

/** Writes a text where the person chooses, and answers that path. Nothing when no place was chosen. */
export async function saveTextFile(text: string, dialog: SaveDialogRequest): Promise<string | undefined> {
  const { canceled, filePath } = await window.desktopBridge.showSaveDialog(dialog)
  if (canceled || !filePath) return undefined
  demand(await window.desktopBridge.writeFile(filePath, text), `${filePath} could not be written.`)
  return filePath
}
