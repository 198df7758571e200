import { fireAppEvent } from '../../engine/app-event.ts'
import { exportSession, importSession } from '../../engine/sessions/session-calls.ts'
import type { SessionListItem } from '../../engine/sessions/session-record.ts'

/** Saves a session as a file. False when the person chose no place for it. */
export async function saveSessionFile({ id, name }: SessionListItem): Promise<boolean> {
  const text = await exportSession(id)
  const { showSaveDialog, writeFile } = window.desktopBridge
  const { canceled, filePath } = await showSaveDialog({ defaultPath: `${name.replace(/[/\\:]/g, '-')}.json` })
  if (canceled || !filePath) return false
  if (!(await writeFile(filePath, text))) throw new Error(`${filePath} could not be written.`)
  return true
}

async function importSessionText(input: string, source: 'json' | 'nostr'): Promise<void> {
  await importSession(input, source, window.appConfig.get('MARLO_WORKING_DIR') ?? '')
  fireAppEvent('session-created')
}

/** Fetches the session that a share link names into the sessions of this machine. */
export const importSharedSession = (link: string) => importSessionText(link, 'nostr')

/** False when the person chose no file. */
export async function importSessionFile(): Promise<boolean> {
  const file = await window.desktopBridge.selectImportSessionFile()
  if (!file) return false
  if (file.error) throw new Error(file.error)
  await importSessionText(file.contents, 'json')
  return true
}
