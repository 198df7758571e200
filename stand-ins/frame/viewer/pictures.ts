import { setTimeout as wait } from 'node:timers/promises'
import { type Channel, GoneError } from '../connection.ts'

export interface Size {
  width: number
  height: number
  deviceScaleFactor: number
}

/** Somebody who looks at a page. */
export interface Looker {
  draw(picture: Buffer): void
}

/** After the person has done something, its effects are shown as fast as they come. */
const HASTE_MS = 1000

/** What moves by itself rests after each picture for twice the time that it took, but no longer than this. */
const LONGEST_REST_MS = 300

const AGAIN_MS = 150
const PATIENCE_MS = 3000

/**
 * What a page shows, as pictures. One is taken only when somebody waits for it and something was drawn. The page is
 * fitted to another size in between: while Chromium takes a picture it forgets one, and puts the old one back.
 */
export class Pictures {
  readonly #page: Channel
  /** Those who wait for a picture. Each gets one that it has not had, and asks anew when it has taken that. */
  readonly #waiting: Set<Looker>
  readonly #given = new WeakMap<Looker, Buffer>()
  #size: Size | undefined
  #fitted: Size | undefined
  #last: { text: string; picture: Buffer } | undefined
  #isAtWork = false
  #isAsked = false
  /** Whether the last picture was another than the one before it. */
  #isMoving = false
  #hurriedAt = Number.NEGATIVE_INFINITY
  /** What the screencast saw last, and what it had seen when the last picture was taken. */
  #drawn = ''
  #pictured = ''
  #endWait = () => {}
  #endPause = () => {}
  #giveUp = () => {}

  constructor(page: Channel, waiting: Set<Looker>) {
    this.#page = page
    this.#waiting = waiting
    page.on('Page.screencastFrame', ({ data, sessionId }) => {
      page.send('Page.screencastFrameAck', { sessionId }).catch(() => {})
      this.#drawn = data
      if (data !== this.#pictured) this.#endWait()
    })
    const beginAnew = () => {
      this.#giveUp()
      this.hurry(true)
    }
    page.on('Page.frameNavigated', beginAnew)
    page.on('Page.loadEventFired', beginAnew)
    page.send('Page.enable').catch(() => {})
  }

  get size(): Size | undefined {
    return this.#fitted ?? this.#size
  }

  fit(size: Size): void {
    this.#size = size
    this.#endWait()
    this.hurry()
  }

  /** The person did something, and waits for what comes of it. Of a key or a click that is mostly there at once. */
  hurry(isAtOnce = false): void {
    this.#hurriedAt = performance.now()
    this.#endPause()
    if (!isAtOnce) return
    this.#isAsked = true
    this.#endWait()
  }

  /** To be called when somebody has begun or ceased to wait. */
  follow(): void {
    this.#hand()
    if (this.#waiting.size === 0) this.#endWait()
    else if (!this.#isAtWork) void this.#work()
  }

  #hand() {
    const picture = this.#last?.picture
    for (const looker of picture ? this.#waiting : []) {
      if (this.#given.get(looker) === picture) continue
      this.#given.set(looker, picture!)
      this.#waiting.delete(looker)
      looker.draw(picture!)
    }
  }

  async #work() {
    this.#isAtWork = true
    while (this.#waiting.size > 0)
      try {
        await this.#takeNext()
      } catch (error) {
        if (error instanceof GoneError) return
        // It is between two documents, and may have lost its size with the picture.
        this.#fitted = undefined
        await wait(AGAIN_MS)
      }
    this.#isAtWork = false
  }

  async #takeNext() {
    if (this.#size !== this.#fitted) {
      const size = this.#size!
      await this.#page.send('Emulation.setDeviceMetricsOverride', { ...size, mobile: false })
      this.#fitted = size
    } else if (!this.#isAsked && !this.#isMoving && !(await this.#hasDrawn())) return
    this.#isAsked = false
    const [began, drawn] = [performance.now(), this.#drawn]
    const text = await this.#capture()
    this.#pictured = drawn
    this.#isMoving = text !== this.#last?.text
    if (!this.#isMoving) return
    this.#last = { text, picture: Buffer.from(text, 'base64') }
    this.#hand()
    const now = performance.now()
    if (now - this.#hurriedAt > HASTE_MS) await this.#pause(Math.min(2 * (now - began), LONGEST_REST_MS))
  }

  /** Chromium gives no answer when the document goes meanwhile. */
  async #capture(): Promise<string> {
    const lost = new Promise<never>((_resolve, reject) => {
      this.#giveUp = () => reject(new Error('There was no picture.'))
    })
    const timer = setTimeout(this.#giveUp, PATIENCE_MS)
    try {
      const picture = this.#page.send('Page.captureScreenshot', { format: 'jpeg', quality: 90 })
      return (await Promise.race([picture, lost])).data
    } finally {
      clearTimeout(timer)
    }
  }

  /**
   * Waits until something is drawn, or something else is to be done. Chromium's screencast tells, but leaves things out
   * while it is busy, and takes the taking of a picture for news. So it runs in between only: it begins with what is
   * there, which is compared with what it saw last.
   */
  async #hasDrawn(): Promise<boolean> {
    const ended = new Promise<void>((resolve) => {
      this.#endWait = resolve
    })
    await Promise.all([this.#page.send('Page.startScreencast', { format: 'jpeg', quality: 90 }), ended])
    this.#page.send('Page.stopScreencast').catch(() => {})
    const isNew = this.#isAsked || this.#drawn !== this.#pictured
    return isNew && this.#waiting.size > 0 && this.#size === this.#fitted
  }

  async #pause(ms: number) {
    const ended = new Promise<void>((resolve) => {
      this.#endPause = resolve
    })
    await Promise.race([ended, wait(ms)])
  }
}
