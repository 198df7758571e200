import type { WebContentsView as ElectronView, Rectangle, WebContentsViewConstructorOptions } from 'electron'
import type { WindowOptions } from './chromium.ts'
import { WebContents } from './web-contents.ts'

type Members = Pick<ElectronView, 'setBackgroundColor' | 'setBounds'>

/** It always fills its window, and is never transparent. It must be added to one as soon as it is made. */
export class WebContentsView implements Members {
  readonly webContents: WebContents
  /** Told by its window, before Chromium asks. */
  where!: WindowOptions

  constructor({ webPreferences = {} }: WebContentsViewConstructorOptions = {}) {
    this.webContents = new WebContents(webPreferences, { isShown: false, place: () => this.where.place() })
  }

  setBackgroundColor = (_color: string) => {}
  setBounds = (_bounds: Rectangle) => {}
}
