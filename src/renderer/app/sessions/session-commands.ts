import { fireAppEvent } from '../../engine/app-event.ts'
import { currentWorkingDir } from '../../engine/current-working-dir.ts'
import { exportSession, importSession } from '../../engine/sessions/session-calls.ts'
import type { SessionListItem } from '../../engine/sessions/session-record.ts'
import { asFileName, saveTextFile } from '../../foundation/window/save-text-file.ts'

/** Saves a session as a file. False when the person chose no place for it. */
export async function saveSessionFile({ id, name }: SessionListItem): Promise<boolean> {
  return Boolean(await saveTextFile(await exportSession(id), { defaultPath: `${asFileName(name)}.json` }))
}

async function importSessionText(input: string, source: 'json' | 'nostr'): Promise<void> {
  await importSession(input, source, currentWorkingDir())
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
