import { app } from './app.ts'
import { BaseWindow } from './base-window.ts'
import { BrowserWindow } from './browser-window.ts'
import { serveControls } from './control-server.ts'
import { describeMenu, itemAt } from './controlled-menu.ts'
import { describeWindow } from './controlled-window.ts'
import { nextAnswers } from './dialog.ts'
import { FrameEvent } from './frame-event.ts'
import { heldElsewhere } from './global-shortcut.ts'
import { Menu } from './menu.ts'
import { nativeTheme } from './native-theme.ts'
import { Notification } from './notification.ts'
import { openedMenu } from './open-menu.ts'
import { outsideEvents } from './outside.ts'
import { answerPanel, shownPanels } from './panels.ts'
import { powerMonitor } from './power.ts'
import { screen } from './screen.ts'
import { Tray } from './tray.ts'

export type MenuName = 'application' | 'tray' | 'context'

const openPanel = () => shownPanels().find(({ panel, isDrawn }) => panel.kind === 'menu' && isDrawn)

const menuCalled = (name: MenuName): Menu | null | undefined =>
  ({
    application: Menu.getApplicationMenu,
    tray: () => Tray.all()[0]?.menu,
    context: () => openPanel() && openedMenu(),
  })[name]()

const windowCalled = (id: number) => {
  const window = BrowserWindow.fromId(id)
  if (!window) throw new Error(`There is no window ${id}.`)
  return window
}

/** What a test may ask of the desktop around the application. */
export const controls = {
  windows: () => BrowserWindow.getAllWindows().map(describeWindow),
  /** Those that are no `BrowserWindow`. */
  plainWindows: () =>
    BaseWindow.getAllWindows()
      .filter((window) => !(window instanceof BrowserWindow))
      .map((window) => ({ url: window.page.getURL(), bounds: window.getBounds(), isVisible: window.isVisible() })),
  minimizeWindow: (id: number) => windowCalled(id).minimize(),
  showWindow: (id: number) => windowCalled(id).show(),
  /** The person's own click on a window, or on its close button. */
  focusWindow: (id: number) => windowCalled(id).gotFocus(),
  blurWindows: () => BrowserWindow.getFocusedWindow()?.blurred(),
  closeWindow: (id: number) => windowCalled(id).close(),
  crashPage: (id: number): void => windowCalled(id).webContents.forcefullyCrashRenderer(),

  /** The keyboard of the focused window. Unlike a page's own, the menu and the main process hear it under each frame. */
  press(keyCode: string, ...modifiers: ('control' | 'alt' | 'shift' | 'meta')[]) {
    for (const type of ['keyDown', 'keyUp'] as const)
      BrowserWindow.getFocusedWindow()?.webContents.sendInputEvent({ type, keyCode, modifiers })
  },

  menu: (name: MenuName) => describeMenu(menuCalled(name) ?? new Menu()),
  clickMenu(name: MenuName, ...path: string[]) {
    const menu = menuCalled(name)
    const item = itemAt(name, menu, path)
    const open = name === 'context' ? openPanel() : undefined
    if (open) return answerPanel(open.id, item.commandId)
    if (name === 'tray') menu?.emit('menu-will-show', {})
    if (name === 'tray') menu?.emit('menu-will-close', {})
    item.click({})
  },
  clickTray: () => Tray.all()[0]?.emit('click', {}),
  tray: () => Tray.all().map(({ toolTip, title }) => ({ toolTip, title })),

  /** Answers of dialogs to come: paths, a button's number, or null for a dialog that is dismissed. */
  answerDialogs: (...answers: unknown[]) => void nextAnswers.push(...answers),
  dialogs: () =>
    shownPanels()
      .filter(({ panel, isDrawn }) => isDrawn && ['files', 'message'].includes(panel.kind))
      .map(({ id, panel }) => ({ id, ...panel })),
  answerDialog: (id: number, answer: unknown) => answerPanel(id, answer),

  /** Notifications shown, links and files opened outside. */
  outside: () => outsideEvents,
  clickNotification: (id: string) => Notification.all.get(id)?.emit('click', {}),

  /** Another program takes these keys for itself. */
  holdShortcut: (accelerator: string) => void heldElsewhere.add(accelerator),
  setSystemTheme: (theme: 'light' | 'dark') => nativeTheme.setSystemIsDark(theme === 'dark', true),
  power: (event: 'suspend' | 'resume' | 'lock-screen' | 'unlock-screen' | 'shutdown') =>
    void powerMonitor.emit(event, new FrameEvent()),
  setDisplays: (...places: { x: number; y: number; width: number; height: number }[]) =>
    screen.update(
      places.map((bounds, index) => ({
        id: index + 1,
        bounds,
        workArea: bounds,
        isPrimary: index === 0,
        scaleFactor: 1,
      })),
    ),
  movePointer: (x: number, y: number) => {
    screen.cursor = { x, y }
  },
  openUrl: (url: string) => void app.emit('open-url', new FrameEvent(), url),
  openFile: (path: string) => void app.emit('open-file', new FrameEvent(), path),
  activate: () => void app.emit('activate', new FrameEvent(), BrowserWindow.getAllWindows().length > 0),
  quit: () => app.quit(),
}

export type Controls = typeof controls

/** Opens the channel at a socket's path or a port of this computer. */
export const openControl = (address: string) => serveControls(address, controls)
