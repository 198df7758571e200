import { errorText } from '../../../shared/error-text.ts'
import { exportApp, importApp } from '../../engine-client/tools/session-tools.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import { saveTextFile, toSafeFileName } from '../../foundation/window/save-text-file.ts'
import type { ListedApp } from './app-entries.ts'

async function runOrShowError(failure: string, work: () => Promise<void>): Promise<boolean> {
  try {
    await work()
    return true
  } catch (error) {
    console.error(`${failure}:`, error)
    toastError(failure, errorText(error, failure))
    return false
  }
}

export const launchApp = ({ text: _text, ...app }: ListedApp) =>
  runOrShowError('Failed to launch app', () => window.desktopBridge.launchApp(app))

export const saveAppFile = ({ name }: ListedApp) =>
  runOrShowError('Failed to export app', async () => {
    await saveTextFile(await exportApp(name), {
      defaultPath: `${toSafeFileName(name)}.html`,
      filters: [{ name: 'HTML', extensions: ['html'] }],
    })
  })

export const importAppFile = (file: File) =>
  runOrShowError('Failed to import app', async () => importApp(await file.text()))
