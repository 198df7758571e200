import { fireAppEvent } from '../../engine/app-event.ts'
import { exportSession, importSession } from '../../engine/sessions/session-calls.ts'
import type { SessionListItem } from '../../engine/sessions/session-record.ts'

/** Offers a session as a file. */
export async function downloadSession({ id, name }: SessionListItem): Promise<void> {
  const url = URL.createObjectURL(new Blob([await exportSession(id)], { type: 'application/json' }))
  const link = document.createElement('a')
  link.href = url
  link.download = `${name}.json`
  link.click()
  URL.revokeObjectURL(url)
}

export async function importSessionText(input: string, source: 'json' | 'nostr'): Promise<void> {
  await importSession(input, source, window.appConfig.get('MARLO_WORKING_DIR') ?? '')
  fireAppEvent('session-created')
}

/** False when the person chose no file. */
export async function importSessionFile(): Promise<boolean> {
  const file = await window.desktopBridge.selectImportSessionFile()
  if (!file) return false
  if (file.error) throw new Error(file.error)
  await importSessionText(file.contents, 'json')
  return true
}
