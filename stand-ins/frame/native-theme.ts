import { EventEmitter } from 'node:events'
import type { NativeTheme } from 'electron'

type Source = NativeTheme['themeSource']

class FrameTheme extends EventEmitter implements Pick<NativeTheme, 'themeSource' | 'shouldUseDarkColors'> {
  #source: Source = 'system'
  #systemIsDark = false
  #isPretended = false

  get themeSource() {
    return this.#source
  }
  set themeSource(source: Source) {
    if (!['system', 'light', 'dark'].includes(source)) throw new TypeError(`Unknown theme source: ${source}`)
    this.#change(() => {
      this.#source = source
    })
  }

  get shouldUseDarkColors() {
    return this.#source === 'system' ? this.#systemIsDark : this.#source === 'dark'
  }

  /** The color scheme to emulate in pages. Empty if Chromium itself follows the system. */
  get shownToPages() {
    if (this.#source === 'system' && !this.#isPretended) return ''
    return this.shouldUseDarkColors ? 'dark' : 'light'
  }

  /** Sets the color scheme of the system, as reported by a page. A test can simulate a different one. */
  setSystemIsDark(dark: boolean, isPretended = false) {
    this.#change(() => {
      this.#systemIsDark = dark
      this.#isPretended = isPretended
    })
  }

  #change(change: () => void) {
    const [wasDark, wasShown] = [this.shouldUseDarkColors, this.shownToPages]
    change()
    if (wasShown !== this.shownToPages) this.emit('shown')
    if (wasDark !== this.shouldUseDarkColors) this.emit('updated')
  }
}

export const nativeTheme = new FrameTheme()
nativeTheme.setMaxListeners(0)
