import { app } from 'electron'
import { mainLog } from '../log/main-log.ts'

/** Switches of the frame, which it reads once, before it is ready. */
export function setFrameSwitches(env = process.env): void {
  // Without this feature, no policy keeps the apps in a page's frames from taking the keyboard.
  const features = [app.commandLine.getSwitchValue('enable-features'), 'BlockingFocusWithoutUserActivation']
  app.commandLine.appendSwitch('enable-features', features.filter(Boolean).join(','))
  if (env.ENABLE_PLAYWRIGHT) {
    const port = env.PLAYWRIGHT_DEBUG_PORT || '9222'
    mainLog.info(`[Main] Enabling Playwright remote debugging on port ${port}`)
    app.commandLine.appendSwitch('remote-debugging-port', port)
  }
  if (env.MARLO_USE_KEYCHAIN !== '1') {
    // The frame's own secret storage would make the system ask for the keychain's password at the first start.
    app.commandLine.appendSwitch('use-mock-keychain')
    app.commandLine.appendSwitch('password-store', 'basic')
  }
}
