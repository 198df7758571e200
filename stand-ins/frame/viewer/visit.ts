import { setTimeout } from 'node:timers/promises'
import type { WebSocket } from 'ws'
import { BaseWindow } from '../base-window.ts'
import { chromium } from '../chromium.ts'
import type { Channel, Params } from '../connection.ts'
import { type Copied, nextCopy } from './next-copy.ts'

interface Size {
  width: number
  height: number
  deviceScaleFactor: number
}

/** What the viewer's page says. It asks for each picture, so a slow line or a hidden tab gets no more than it takes. */
type FromViewer =
  | ['picture']
  | ['size', Size]
  | ['show', id: number]
  | ['mouse', ...Params<'Input.dispatchMouseEvent'>]
  | ['key', ...Params<'Input.dispatchKeyEvent'>]
  | ['text', string]

/** What it is told, beside the pictures. */
type ToViewer = ['windows', { id: number; title: string; isShown: boolean }[]] | ['copied', Copied]

const LOOK_MS = 150

const ignore = () => {}

/** The window that the person is in. It has a session of its own, and what was set in that ends with it. */
class View {
  readonly window: BaseWindow
  readonly #session: Promise<{ page: Channel; leave(): Promise<unknown> }>
  #isLeft = false

  constructor(window: BaseWindow, onCopy: (copied: Copied) => void) {
    this.window = window
    this.#session = Promise.all([chromium(), window.page.opened]).then(async ([{ browser, channel }, { targetId }]) => {
      const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
      return { page: channel(sessionId), leave: () => browser.send('Target.detachFromTarget', { sessionId }) }
    })
    void this.send('Page.bringToFront')
    void this.#followCopies(onCopy)
  }

  /** Answers nothing when the window has gone, or is between two documents. */
  send<M extends Parameters<Channel['send']>[0]>(method: M, ...params: Params<M>) {
    return this.#session.then(({ page }) => page.send(method, ...params)).catch(() => undefined)
  }

  resize(size: Size): void {
    void this.send('Emulation.setDeviceMetricsOverride', { ...size, mobile: false })
  }

  async #followCopies(onCopy: (copied: Copied) => void) {
    const question = { expression: `(${nextCopy})()`, awaitPromise: true, returnByValue: true }
    while (!this.#isLeft) {
      const copied = (await this.send('Runtime.evaluate', question))?.result.value
      if (copied) onCopy(copied)
      else await setTimeout(LOOK_MS)
    }
  }

  leave(): void {
    this.#isLeft = true
    this.#session.then(({ leave }) => leave()).catch(ignore)
  }
}

/** Shows one browser the window that has the focus, as a desktop would, and hands on what the person does there. */
export function serveVisit(socket: WebSocket): void {
  const tell = (message: ToViewer) => socket.send(JSON.stringify(message))
  let view: View | undefined
  let size: Size | undefined
  let toldWindows = ''
  let lastPicture = ''

  function followWindows() {
    const windows = BaseWindow.getAllWindows().filter((window) => window.isVisible() || window.isMinimized())
    const front = windows.find((window) => window.isFocused()) ?? windows.at(-1)
    if (front !== view?.window) {
      view?.leave()
      view = front && new View(front, (copied) => tell(['copied', copied]))
      lastPicture = ''
      if (size) view?.resize(size)
    }
    const list = windows.map((window) => ({ id: window.id, title: window.getTitle(), isShown: window === front }))
    if (toldWindows !== JSON.stringify(list)) tell(['windows', list])
    toldWindows = JSON.stringify(list)
  }

  /** Chromium's own screencast leaves out the last picture when it is busy, so it is asked until it has a new one. */
  async function sendNextPicture() {
    while (socket.readyState === socket.OPEN) {
      const asked = view
      const picture = await asked?.send('Page.captureScreenshot', { format: 'jpeg', quality: 90 })
      if (picture && asked === view && picture.data !== lastPicture) {
        lastPicture = picture.data
        return socket.send(Buffer.from(picture.data, 'base64'))
      }
      await setTimeout(LOOK_MS)
    }
  }

  function hear(message: FromViewer) {
    switch (message[0]) {
      case 'picture':
        return void sendNextPicture()
      case 'size':
        size = message[1]
        return view?.resize(size)
      case 'show':
        BaseWindow.fromId(message[1])?.show()
        return followWindows()
      case 'mouse':
        return void view?.send('Input.dispatchMouseEvent', message[1])
      case 'key':
        return void view?.send('Input.dispatchKeyEvent', message[1])
      case 'text':
        return void view?.send('Input.insertText', { text: message[1] })
    }
  }

  const following = setInterval(followWindows, LOOK_MS)
  followWindows()
  socket.on('message', (text) => {
    try {
      hear(JSON.parse(String(text)))
    } catch {
      socket.terminate()
    }
  })
  socket.on('error', ignore)
  socket.on('close', () => {
    clearInterval(following)
    view?.leave()
  })
}
