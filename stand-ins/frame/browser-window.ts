import { EventEmitter } from 'node:events'
import type { BrowserWindowConstructorOptions, Rectangle } from 'electron'
import { app } from './app'
import { closeChromium } from './chromium'
import { FrameEvent } from './frame-event'
import { WebContents } from './web-contents'

const all = new Map<number, BrowserWindow>()
let lastId = 0
let focused: BrowserWindow | null = null

export class BrowserWindow extends EventEmitter {
  readonly id = ++lastId
  readonly webContents: WebContents
  #bounds: Rectangle
  #visible: boolean
  #destroyed = false
  #title: string

  static getAllWindows = () => [...all.values()]
  static fromId = (id: number) => all.get(id) ?? null
  static fromWebContents = (webContents: unknown) =>
    BrowserWindow.getAllWindows().find((window) => window.webContents === webContents) ?? null
  static getFocusedWindow = () => focused

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super()
    this.setMaxListeners(0)
    const { width = 800, height = 600, x = 0, y = 0, title = app.name, show = true } = options
    this.#bounds = { x, y, width, height }
    this.#visible = show
    this.#title = title
    this.webContents = new WebContents(options.webPreferences ?? {}, { width, height, left: x, top: y })
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show', new FrameEvent()))
    this.webContents.once('destroyed', () => this.#closed())
    all.set(this.id, this)
    if (show) focused = this
    app.emit('browser-window-created', new FrameEvent(), this)
  }

  #closed() {
    if (this.#destroyed) return
    this.#destroyed = true
    all.delete(this.id)
    if (focused === this) focused = BrowserWindow.getAllWindows().at(-1) ?? null
    this.emit('closed')
    if (all.size === 0) app.allWindowsClosed()
  }

  loadURL = (url: string) => this.webContents.loadURL(url)
  reload = () => this.webContents.reload()
  isDestroyed = () => this.#destroyed
  isVisible = () => this.#visible && !this.#destroyed
  isMinimized = () => false
  isMaximized = () => false
  isFullScreen = () => false
  isFocused = () => focused === this
  getBounds = () => ({ ...this.#bounds })
  getTitle = () => this.#title
  setTitle = (title: string) => {
    this.#title = title
  }
  setBounds = (bounds: Partial<Rectangle>) => {
    this.#bounds = { ...this.#bounds, ...bounds }
  }
  show = () => {
    this.#visible = true
    this.focus()
    this.emit('show')
  }
  focus = () => {
    focused = this
    this.emit('focus', new FrameEvent())
    app.emit('browser-window-focus', new FrameEvent(), this)
  }
  restore = () => {}

  close = () => {
    if (this.#destroyed) return
    const event = new FrameEvent()
    this.emit('close', event)
    if (event.defaultPrevented) app.closeWasHeld()
    else void this.webContents.close()
  }

  destroy = () => {
    if (this.#destroyed) return
    void this.webContents.close(true)
    this.#closed()
  }
}

app.quitSteps = { windows: BrowserWindow.getAllWindows, end: closeChromium }
