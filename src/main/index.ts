import { app, globalShortcut } from 'electron'
import { errorText } from '../shared/error-text'
import { ASSISTANT_DISPLAY_NAME } from '../shared/product'
import { registerVevevDeskChannels } from './agent-desk/agent-desk'
import { registerAssetChannels, registerAssetSchemes, serveAssets } from './assets/asset-schemes'
import { backends, registerBackendChannels } from './backend/backends'
import { ensureWindowsShims } from './backend/windows-shims'
import { registerBenchmarkChannels } from './benchmark/benchmark'
import { closeMediaServer } from './benchmark/media/media-server'
import { registerEngineChannels } from './engine-monitor/engine-channels'
import { startEngineWatch } from './engine-monitor/engine-watch'
import { registerFileChannels, registerFolderChannels, registerSelectionDialogs } from './files/file-channels'
import { registerRecipeTrustChannels } from './files/recipe-trust'
import { chooseUserDataFolder, migrateDataFolders } from './folders/brand-migration'
import { registerGlanceChannels, startEngineGlance } from './glance/engine-glance'
import { registerLibraryChannels } from './library/library-channels'
import {
  handleSecondInstance,
  openStartupLink,
  prepareAutorunToken,
  registerLinkSchemes,
  registerSystemOpenEvents,
} from './links/deep-links'
import { mainLog, setUpMainLog } from './log/main-log'
import { buildApplicationMenu } from './menus/application-menu'
import { setDockMenu } from './menus/dock'
import { registerFocusHotkey } from './menus/focus-hotkey'
import { createTray } from './menus/tray'
import { holdForBackends, registerCloseChannels, registerQuitGuards } from './quit/quitting'
import { followSystemAppearance, registerSettingsChannels } from './settings/settings-channels'
import { migrateGlobalShortcut, readSettings } from './settings/settings-store'
import { applyStoredTheme, hideDockIconIfUnwanted, nameAboutPanel } from './start/appearance'
import { installCertificateHooks } from './start/certificate-hooks'
import { followDisplays } from './start/displays'
import { loadEnvironmentFile } from './start/environment-file'
import { openFirstWindow } from './start/first-window'
import { setFrameSwitches } from './start/frame-switches'
import { isOnlyInstance } from './start/instance'
import { logLostProcesses, reportUncaughtErrors } from './start/process-reports'
import { configureProxy } from './start/proxy'
import { endOnce, quitUnlessNeeded, quitWithoutWindows } from './start/shutdown'
import { startUpdaterLater } from './start/updates'
import { markFirstWindow } from './start/window-mark'
import { registerSwarmChannels } from './swarm/swarm-runs'
import { registerPreventSleep } from './system/prevent-sleep'
import { registerSystemChannels } from './system/system-channels'
import { registerUpdateChannels } from './updates/auto-updater'
import { installContentPolicy, installRequestHeaders } from './web/content-policy'
import { installPermissionPolicy, refuseFileFrames } from './web/frame-rights'
import { registerProblemReports } from './web/problem-reports'
import { showAppDialog } from './windows/app-dialog'
import { openWindowWhenNoneIsOpen } from './windows/chat-window'
import { keepWindowsPainted } from './windows/keep-painted'
import { registerMcpAppChannels } from './windows/mcp-app-windows'
import { registerPageStart } from './windows/page-start'
import { registerFocusChannels, registerWindowChannels, tellPagesOfResume } from './windows/window-channels'

// The order of start and end, and nothing else. What a step does stands in its own module.

chooseUserDataFolder()
migrateDataFolders()
registerAssetSchemes()
loadEnvironmentFile()
setUpMainLog()
setFrameSwitches()
registerLinkSchemes()
if (isOnlyInstance()) launch()
else app.quit()

function launch(): void {
  reportUncaughtErrors()
  logLostProcesses()
  markFirstWindow()
  installCertificateHooks()
  refuseFileFrames()
  app.on('second-instance', (_event, argv) => void handleSecondInstance(argv))
  registerSystemOpenEvents()

  startEngineGlance()
  registerChannels()
  registerShutdown()

  // What waits for the frame, in this order.
  void app.whenReady().then(serveAssets)
  openStartupLink()
  app.whenReady().then(appMain).catch(reportFailedStart)
}

/** Complete before the first window opens: a page stands still while a question of its own has no handler. */
function registerChannels(): void {
  registerPageStart()
  registerFocusChannels()
  registerWindowChannels()
  registerMcpAppChannels()
  registerBackendChannels()
  registerCloseChannels()
  registerSettingsChannels()
  registerFolderChannels()
  registerSelectionDialogs()
  registerFileChannels()
  registerRecipeTrustChannels()
  registerAssetChannels()
  registerLibraryChannels()
  registerUpdateChannels()
  registerProblemReports()
  registerSystemChannels()
  registerPreventSleep()
  registerEngineChannels()
  registerGlanceChannels()
  registerSwarmChannels()
  registerBenchmarkChannels()
  registerVevevDeskChannels()
}

async function appMain(): Promise<void> {
  await configureProxy()
  prepareAutorunToken()
  ensureWindowsShims()
  installPermissionPolicy()
  installContentPolicy()
  installRequestHeaders()
  migrateGlobalShortcut()
  applyStoredTheme()
  followSystemAppearance()
  nameAboutPanel()
  registerFocusHotkey()
  startEngineWatch()
  if (readSettings().showMenuBarIcon) createTray()
  followDisplays()
  hideDockIconIfUnwanted()
  keepWindowsPainted()
  tellPagesOfResume()

  await openFirstWindow()

  startUpdaterLater()
  setDockMenu()
  buildApplicationMenu()
  app.on('activate', () => void openWindowWhenNoneIsOpen())
}

/** A quit can be held: by the practice data of a tour, by engines that have yet to stop, or by a window that stays. */
function registerShutdown(): void {
  registerQuitGuards()
  app.on('will-quit', (event) => {
    closeMediaServer()
    endOnce()
    if (holdForBackends(event) === 'passed') globalShortcut.unregisterAll()
  })
  app.on('window-all-closed', quitUnlessNeeded)
  backends.onLetGo = quitWithoutWindows
}

async function reportFailedStart(error: unknown): Promise<void> {
  mainLog.error('Failed to create main window', error)
  await showAppDialog({
    tone: 'error',
    title: `${ASSISTANT_DISPLAY_NAME} Error`,
    message: `Failed to create main window: ${errorText(error)}`,
    buttons: ['OK'],
  })
  app.quit()
}
