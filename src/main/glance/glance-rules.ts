import type { Rectangle } from 'electron'
import { isGlanceDesktopOn } from '../../shared/glance/glance-prefs.ts'
import type { EngineGlancePush } from '../../shared/glance/glance-push.ts'

/** A window of which less can be seen is out of sight. */
const ON_SCREEN_SHARE = 0.05

export interface AppWindowState {
  id: number
  /** Neither hidden nor minimized; other applications may still cover it. */
  onScreen: boolean
  focused: boolean
  bounds: Rectangle
  /** From 0 to 1; null when it is not known. */
  visibleShare: number | null
}

const isAnyFocused = (windows: readonly AppWindowState[]) => windows.some((window) => window.focused)

const countsAsOnScreen = ({ onScreen, visibleShare }: AppWindowState, someWindowFocused: boolean) =>
  onScreen && (someWindowFocused || visibleShare === null || visibleShare >= ON_SCREEN_SHARE)

export const windowsOnScreen = (windows: readonly AppWindowState[]) =>
  windows.filter((window) => countsAsOnScreen(window, isAnyFocused(windows)))

/** Only macOS tells what covers a window; elsewhere the focus has to do. */
export const appOnScreen = (platform: NodeJS.Platform, windows: readonly AppWindowState[]) =>
  platform === 'darwin' ? windowsOnScreen(windows).length > 0 : isAnyFocused(windows)

export const glanceHasSomething = ({ engine, sessions }: EngineGlancePush) =>
  sessions.needsYou.length > 0 ||
  (engine.present && (engine.engine.mode === 'hosting' || engine.busy || sessions.running > 0))

const isWanted = (push: EngineGlancePush, dismissed: boolean) =>
  isGlanceDesktopOn(push.prefs) && !dismissed && glanceHasSomething(push)

export const glanceShouldShow = (push: EngineGlancePush, isAppOnScreen: boolean, dismissed: boolean) =>
  isWanted(push, dismissed) && (push.prefs.desktop === 'busy' || !isAppOnScreen)

/** Reading the window list starts a program, so it is read only while it can change what is decided. */
export const coverageNeeded = (
  platform: NodeJS.Platform,
  push: EngineGlancePush | null,
  dismissed: boolean,
  windows: readonly AppWindowState[],
) =>
  platform === 'darwin' &&
  push !== null &&
  isWanted(push, dismissed) &&
  !isAnyFocused(windows) &&
  windows.some((window) => window.onScreen)
