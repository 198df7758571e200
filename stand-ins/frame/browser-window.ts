import { EventEmitter } from 'node:events'
import type { BrowserWindowConstructorOptions, BrowserWindow as ElectronWindow, Rectangle } from 'electron'
import { app } from './app'
import { chromium, closeChromium, isHeadless, whenChromiumRuns } from './chromium'
import { focusedWindow, setFocusedWindow } from './focus'
import { FrameEvent } from './frame-event'
import { openBarMenu, pressAccelerator, showMenuBar, shownAccelerators } from './menu-bar'
import { openWindows, windowShowing } from './open-windows'
import { displaysKnown, screen } from './screen'
import { WebContents } from './web-contents'

type State = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

/** A window as Chromium's extension API tells of it. */
interface ChromiumWindow {
  id: number
  left: number
  top: number
  width: number
  height: number
  state: State
}

function inTheMiddle(size: Pick<Rectangle, 'width' | 'height'>): Rectangle {
  const { workArea } = screen.getPrimaryDisplay()
  const width = Math.min(size.width, workArea.width)
  const height = Math.min(size.height, workArea.height)
  const x = workArea.x + Math.round((workArea.width - width) / 2)
  const y = workArea.y + Math.round((workArea.height - height) / 2)
  return { x, y, width, height }
}

let lastId = 0

const STATE_EVENTS: Record<State, [entered: string, left: string]> = {
  normal: ['', ''],
  minimized: ['minimize', 'restore'],
  maximized: ['maximize', 'unmaximize'],
  fullscreen: ['enter-full-screen', 'leave-full-screen'],
}

type Members = Pick<
  ElectronWindow,
  | 'id'
  | 'close'
  | 'destroy'
  | 'focus'
  | 'getBounds'
  | 'getNormalBounds'
  | 'getTitle'
  | 'hide'
  | 'isAlwaysOnTop'
  | 'isDestroyed'
  | 'isFocused'
  | 'isFullScreen'
  | 'isMaximized'
  | 'isMinimized'
  | 'isVisible'
  | 'loadURL'
  | 'maximize'
  | 'minimize'
  | 'moveTop'
  | 'reload'
  | 'removeMenu'
  | 'restore'
  | 'setAlwaysOnTop'
  | 'setBounds'
  | 'setContentSize'
  | 'setFullScreen'
  | 'setTitle'
  | 'show'
  | 'showInactive'
  | 'unmaximize'
>

export class BrowserWindow extends EventEmitter implements Members {
  readonly id = ++lastId
  readonly webContents: WebContents
  hasMenu = true
  #bounds: Rectangle
  #state: State = 'normal'
  #isVisible: boolean
  #isDestroyed = false
  #isAlwaysOnTop: boolean
  #title: string
  #pendingChanges = 0
  /** Whether the real window is minimized only because Chromium cannot hide it. */
  #isOutOfTheWay = false
  #modalChild: BrowserWindow | null = null

  static getAllWindows = () => [...openWindows.values()]
  static getFocusedWindow = focusedWindow
  static fromId = (id: number) => openWindows.get(id) ?? null
  static fromWebContents = windowShowing

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super()
    this.setMaxListeners(0)
    const { width = 800, height = 600, title = app.name, show = true, useContentSize, alwaysOnTop = false } = options
    const middle = inTheMiddle({ width, height })
    this.#bounds = { x: options.x ?? middle.x, y: options.y ?? middle.y, width, height }
    this.#isVisible = show
    this.#isAlwaysOnTop = alwaysOnTop
    this.#title = title
    this.webContents = new WebContents(options.webPreferences ?? {}, {
      isShown: show,
      place: async () => {
        await displaysKnown
        const { x, y } = this.#bounds
        if (options.x === undefined && x === middle.x && y === middle.y) this.#place(inTheMiddle(this.#bounds))
        return this.#bounds
      },
    })
    this.webContents.window = {
      accelerators: () => shownAccelerators(this),
      press: (chord) => {
        // Whoever hears a key has the focus, also off screen.
        this.gotFocus()
        pressAccelerator(this, chord)
      },
      menuBar: () => void showMenuBar(this),
      menuRows: (key) => openBarMenu(this, key),
      appCommand: (command) => this.emit('app-command', new FrameEvent(), command),
    }
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show', new FrameEvent()))
    this.webContents.once('destroyed', () => this.#closed())
    this.webContents.on('close-refused', () => app.closeWasHeld())
    this.webContents.on('close-requested', (event: FrameEvent) => this.emit('close', event))
    this.webContents.on('page-title-updated', (event: FrameEvent, title: string) => {
      this.emit('page-title-updated', event, title)
      if (!event.defaultPrevented) this.#title = title
    })
    this.webContents.opened.then(
      ({ windowId }) => byChromium.set(windowId, this),
      () => {},
    )
    // A window that is still loading will be shown; one that is not wanted then was only made ready.
    const leaveUnseen = () => this.isVisible() || this.webContents.isLoading() || this.#leaveTheWay()
    if (!show) {
      setTimeout(leaveUnseen, 3000).unref()
      this.webContents.once('did-finish-load', () => setTimeout(leaveUnseen, 100).unref())
    }
    if (options.modal && options.parent) {
      const parent = options.parent as unknown as BrowserWindow
      parent.#modalChild = this
      this.once('closed', () => {
        parent.#modalChild = null
      })
    }
    if (useContentSize) this.setContentSize(width, height)
    openWindows.set(this.id, this)
    if (show) this.gotFocus()
    app.emit('browser-window-created', new FrameEvent(), this)
  }

  #closed() {
    if (this.#isDestroyed) return
    this.#isDestroyed = true
    openWindows.delete(this.id)
    for (const [id, window] of byChromium) if (window === this) byChromium.delete(id)
    if (focusedWindow() === this) setFocusedWindow(isHeadless ? (BrowserWindow.getAllWindows().at(-1) ?? null) : null)
    this.emit('closed')
    if (openWindows.size === 0) app.allWindowsClosed()
  }

  gotFocus(): void {
    const before = focusedWindow()
    if (this.#modalChild) this.#modalChild.focus()
    if (this.#modalChild || before === this) return
    before?.blurred()
    setFocusedWindow(this)
    this.webContents.showFocus(true)
    this.emit('focus', new FrameEvent())
    app.emit('browser-window-focus', new FrameEvent(), this)
  }

  blurred() {
    if (focusedWindow() !== this) return
    setFocusedWindow(null)
    this.webContents.showFocus(false)
    this.emit('blur', new FrameEvent())
    app.emit('browser-window-blur', new FrameEvent(), this)
  }

  /** What the person did to the window, or what came of our own wish. */
  follow({ left, top, width, height, state }: ChromiumWindow) {
    if (this.#pendingChanges > 0 || this.#isOutOfTheWay) return
    this.#enter(state)
    if (state === 'normal') this.#place({ x: left, y: top, width, height })
  }

  #place(bounds: Rectangle) {
    const before = this.#bounds
    this.#bounds = bounds
    if (before.x !== bounds.x || before.y !== bounds.y) this.emit('move', new FrameEvent())
    if (before.width !== bounds.width || before.height !== bounds.height) this.emit('resize', new FrameEvent())
  }

  #enter(state: State) {
    const before = this.#state
    if (before === state) return
    this.#state = state
    const [, left] = STATE_EVENTS[before]
    const [entered] = STATE_EVENTS[state]
    if (left) this.emit(left, new FrameEvent())
    if (entered) this.emit(entered, new FrameEvent())
  }

  /** Changes the real window; what Chromium tells of it meanwhile is older than what we know. */
  #change({ focused, state, ...place }: Partial<ChromiumWindow> & { focused?: boolean }) {
    this.#pendingChanges += 1
    Promise.all([chromium(), this.webContents.opened])
      .then(async ([{ browser, desktop }, { windowId }]) => {
        const bounds = state ? { windowState: state } : place
        if (Object.keys(bounds).length > 0) await browser.send('Browser.setWindowBounds', { windowId, bounds })
        if (focused && !isHeadless)
          await desktop(`chrome.windows.update(${windowId}, { focused: true }).then(() => {})`)
      })
      .catch(() => {})
      .finally(() => {
        this.#pendingChanges -= 1
      })
  }

  #become(state: State) {
    if (this.#state === state || this.#isDestroyed) return
    this.#change({ state })
    this.#enter(state)
  }

  loadURL = (url: string) => this.webContents.loadURL(url)
  reload = () => this.webContents.reload()
  isDestroyed = () => this.#isDestroyed
  isVisible = () => this.#isVisible && !this.#isDestroyed && this.#state !== 'minimized'
  isMinimized = () => this.#state === 'minimized'
  isMaximized = () => this.#state === 'maximized'
  isFullScreen = () => this.#state === 'fullscreen'
  isFocused = () => focusedWindow() === this
  isAlwaysOnTop = () => this.#isAlwaysOnTop
  getTitle = () => this.#title
  setTitle = (title: string) => {
    this.#title = title
  }
  getNormalBounds = () => ({ ...this.#bounds })
  getBounds = () => {
    if (this.#state !== 'maximized' && this.#state !== 'fullscreen') return { ...this.#bounds }
    const { bounds, workArea } = screen.getDisplayMatching(this.#bounds)
    return { ...(this.#state === 'maximized' ? workArea : bounds) }
  }
  setBounds = (bounds: Partial<Rectangle>) => {
    const next = { ...this.#bounds, ...bounds }
    const { x: left, y: top, width, height } = next
    this.#change({ left, top, width, height })
    this.#place(next)
  }
  setContentSize = (width: number, height: number) => {
    this.#pendingChanges += 1
    Promise.all([chromium(), this.webContents.opened])
      .then(([{ browser }, { windowId }]) => browser.send('Browser.setContentsSize', { windowId, width, height }))
      .catch(() => {})
      .finally(() => {
        this.#pendingChanges -= 1
      })
    this.#place({ ...this.#bounds, width, height })
  }

  /** Chromium lifts no window above those of other applications. */
  setAlwaysOnTop = (isOnTop: boolean) => {
    this.#isAlwaysOnTop = isOnTop
  }
  removeMenu = () => {
    this.hasMenu = false
    this.webContents.tellState()
  }
  moveTop = () => this.focus()

  focus = () => {
    if (this.#isDestroyed) return
    this.#change({ focused: true })
    this.gotFocus()
  }
  show = () => {
    if (this.#isDestroyed) return
    this.#appear()
    this.focus()
  }
  showInactive = () => {
    if (!this.#isDestroyed) this.#appear()
  }
  #appear() {
    if (this.isVisible()) return
    this.#isVisible = true
    if (this.#state === 'minimized') this.#become('normal')
    else if (this.#isOutOfTheWay) this.#change({ state: this.#state })
    this.#isOutOfTheWay = false
    this.emit('show', new FrameEvent())
  }
  hide = () => {
    if (!this.#isVisible || this.#isDestroyed) return
    this.#isVisible = false
    this.#leaveTheWay()
    this.blurred()
    this.emit('hide', new FrameEvent())
  }
  /** Chromium has no hidden windows, only minimized ones. */
  #leaveTheWay() {
    if (isHeadless || this.#isDestroyed) return
    this.#isOutOfTheWay = true
    this.#change({ state: 'minimized' })
  }
  minimize = () => {
    this.#become('minimized')
    this.blurred()
  }
  restore = () => this.#become('normal')
  maximize = () => this.#become('maximized')
  unmaximize = () => this.#become('normal')
  setFullScreen = (isFull: boolean) => {
    if (isFull !== this.isFullScreen()) this.#become(isFull ? 'fullscreen' : 'normal')
  }

  close = () => {
    if (this.#isDestroyed) return
    const event = new FrameEvent()
    this.emit('close', event)
    if (event.defaultPrevented) app.closeWasHeld()
    else void this.webContents.close()
  }

  destroy = () => {
    if (this.#isDestroyed) return
    void this.webContents.destroy()
    this.#closed()
  }
}

const byChromium = new Map<number, BrowserWindow>()

whenChromiumRuns(({ onDesktopEvent }) => {
  onDesktopEvent('chrome.windows.onBoundsChanged', (window) => {
    const { id } = window as ChromiumWindow
    byChromium.get(id)?.follow(window as ChromiumWindow)
  })
  // Without a display no one but the application itself changes the focus.
  if (isHeadless) return
  onDesktopEvent('chrome.windows.onFocusChanged', (id) => {
    const window = byChromium.get(id as number)
    if (window) window.gotFocus()
    else focusedWindow()?.blurred()
  })
})

app.around = { begin: () => void chromium().catch(() => {}), windows: BrowserWindow.getAllWindows, end: closeChromium }
