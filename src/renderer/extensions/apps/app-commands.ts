import { errorText } from '../../../shared/error-text.ts'
import { exportApp, importApp } from '../../engine/tools/session-tools.ts'
import { toastError } from '../../foundation/toast/toast.ts'
import type { ListedApp } from './app-entries.ts'

async function attempt(failure: string, work: () => Promise<void>): Promise<boolean> {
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
  attempt('Failed to launch app', () => window.desktopBridge.launchApp(app))

export const saveAppFile = ({ name }: ListedApp) =>
  attempt('Failed to export app', async () => {
    const html = await exportApp(name)
    const { showSaveDialog, writeFile } = window.desktopBridge
    const { canceled, filePath } = await showSaveDialog({
      defaultPath: `${name.replace(/[/\\:]/g, '-')}.html`,
      filters: [{ name: 'HTML', extensions: ['html'] }],
    })
    if (canceled || !filePath) return
    if (!(await writeFile(filePath, html))) throw new Error(`${filePath} could not be written.`)
  })

export const importAppFile = (file: File) => attempt('Failed to import app', async () => importApp(await file.text()))
