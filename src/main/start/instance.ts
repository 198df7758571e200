import { app } from 'electron'

/** On Windows the installer starts Vesk to tell it what it did. There is nothing to do for us then. */
const startedByInstaller = () =>
  process.platform === 'win32' && /^--squirrel-(install|updated|uninstall|obsolete)$/.test(process.argv[1] ?? '')

/** macOS itself sees to it that an application runs once. Elsewhere, whoever comes second leaves its arguments to the first. */
export const isOnlyInstance = (): boolean =>
  !startedByInstaller() && (process.platform === 'darwin' || app.requestSingleInstanceLock())
