import { app } from 'electron'
import { mainLog } from '../log/main-log.ts'

/** On Windows the installer starts Vesk to tell it what it did. There is nothing to do for us then. */
const startedByInstaller = () =>
  process.platform === 'win32' && /^--squirrel-(install|updated|uninstall|obsolete)$/.test(process.argv[1] ?? '')

/** macOS itself sees to it that an application runs once. Elsewhere, whoever comes second leaves its arguments to the first. */
export function isOnlyInstance(): boolean {
  if (startedByInstaller()) return false
  const isFirst = process.platform === 'darwin' || app.requestSingleInstanceLock()
  if (!isFirst) mainLog.info('Vesk is open already: it comes forward.')
  return isFirst
}
