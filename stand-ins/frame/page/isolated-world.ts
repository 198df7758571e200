import { holdFiles } from './files.ts'
import { offerMenuBar } from './handle.ts'
import { Host } from './host.ts'
import { watchInput } from './input.ts'
import { watchLeaving, watchLinks } from './links.ts'
import { preloadModules } from './preload-modules.ts'
import { joinWorlds } from './worlds.ts'

export interface IsolatedConfig {
  secret: string
  /** The name under which the main process listens; it exists in this world alone. */
  binding: string
  syncAddress: string
  /** Whether a person can see the window, and close it by its own button. */
  isOnScreen: boolean
  spellcheck: boolean
  process: Record<string, unknown>
}

type Preload = (require: (name: string) => unknown, process: unknown, module: { exports: object }) => void

/** Runs before any script of the page, in a world that the page cannot reach, and starts the preload script in it. */
export function startIsolatedWorld(config: IsolatedConfig, preload: Preload): void {
  const post = (globalThis as unknown as Record<string, (text: string) => void>)[config.binding]!
  const host = new Host(post, config.syncAddress)
  const isTop = window === window.top
  Object.assign(globalThis, { frameHost: host })
  host.send('ready', isTop)
  watchInput(host)
  watchLinks(host)
  if (!config.spellcheck) checkNoSpelling()
  if (!config.isOnScreen) keepCaretStill()
  const worlds = joinWorlds(config.secret, 'isolated')
  worlds.keep(host.askPermission)
  if (!isTop) return

  watchLeaving(host)
  holdFiles(host)
  tellTheme(host)
  tellTitle(host)
  if (config.isOnScreen) {
    askBeforeClose(host)
    offerMenuBar(host)
    tellFocus(host)
  }
  const modules = preloadModules(host, worlds)
  const require = (name: string) => {
    if (name === 'electron') return modules
    throw new Error(`module not found: ${name}`)
  }
  preload(require, config.process, { exports: {} })
}

/** Chromium has one switch for all its windows. But it checks only what has the focus, and obeys each field. */
function checkNoSpelling(): void {
  const switchOff = (element: unknown) => {
    if (element instanceof HTMLElement && element.spellcheck) element.spellcheck = false
  }
  addEventListener('DOMContentLoaded', () => switchOff(document.documentElement))
  addEventListener('focus', (event) => switchOff(event.composedPath()[0]), true)
}

/** Whoever sees the window in a browser would get a picture for every blink. */
function keepCaretStill(): void {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(':root { caret-animation: manual }')
  document.adoptedStyleSheets.push(sheet)
}

function tellTheme(host: Host): void {
  const dark = matchMedia('(prefers-color-scheme: dark)')
  const tell = () => host.send('sees-dark', dark.matches)
  dark.addEventListener('change', tell)
  tell()
}

/** A frame inside the page takes the focus from its window too, and the document has it all the same. */
function tellFocus(host: Host): void {
  const tell = () => setTimeout(() => host.send('has-focus', document.hasFocus()))
  for (const event of ['focus', 'blur']) addEventListener(event, tell)
}

/** Chromium tells of a title with the next navigation only. */
function tellTitle(host: Host): void {
  let told = ''
  const tell = () => {
    if (told === document.title) return
    told = document.title
    host.send('title', told)
  }
  addEventListener('DOMContentLoaded', () => {
    tell()
    new MutationObserver(tell).observe(document.head, { childList: true, subtree: true, characterData: true })
  })
}

/** Chromium tells no one that a window is about to be closed, but it asks its page, as before any other end of it. */
function askBeforeClose(host: Host): void {
  let isExpected = false
  const expect = () => {
    isExpected = true
    setTimeout(() => {
      isExpected = false
    }, 1000)
  }
  host.onLeaving = expect
  navigation?.addEventListener('navigate', ({ destination }) => {
    if (!destination.sameDocument) expect()
  })
  addEventListener('beforeunload', (event) => {
    if (!isExpected) event.preventDefault()
  })
}
