import { acceleratorChanges } from '../accelerators.ts'
import { app } from '../app.ts'
import { BaseWindow } from '../base-window.ts'
import { BrowserWindow } from '../browser-window.ts'
import { barButtons, standingBar, switchBarMenu } from '../menu-bar.ts'
import { otherClipboard } from '../menu-roles.ts'
import { nativeTheme } from '../native-theme.ts'
import { trayChanges } from '../tray.ts'
import type { Copied } from './next-copy.ts'
import type { Looker, Size } from './pictures.ts'
import { View } from './view.ts'

/** What a browser is told, beside the pictures. */
type ToViewer =
  | ['windows', { id: number; title: string; isShown: boolean }[]]
  | ['isDark', boolean]
  | ['menus', ReturnType<typeof barButtons>]
  | ['menu', openKey: string | null]
  | ['copied', Copied]
  /** A menu of the window wants to paste what the person has in the clipboard there. */
  | ['paste']

/** A browser in which somebody sees the windows. */
export interface Visitor extends Looker {
  size?: Size
  /** Where the buttons of its menu bar begin. */
  menuPlaces: number[]
  tell(message: ToViewer): void
}

const WINDOW_CHANGES = ['show', 'hide', 'minimize', 'restore', 'focus', 'blur', 'closed', 'page-title-updated']

const visitors = new Set<Visitor>()
const waiting = new Set<Visitor>()
/** Who did something last: the window has the size of that browser, and what is copied arrives there. */
let hand: Visitor | undefined
let view: View | undefined

/** The window that has the focus, as a desktop shows it, and what stands around it. */
function look() {
  const windows = BaseWindow.getAllWindows().filter((window) => window.isVisible() || window.isMinimized())
  const front = windows.find((window) => window.isFocused()) ?? windows.at(-1)
  const tabs = windows.map((window) => ({ id: window.id, title: window.getTitle(), isShown: window === front }))
  const around: ToViewer[] = [
    ['windows', tabs],
    ['isDark', nativeTheme.shouldUseDarkColors],
    ['menus', front instanceof BrowserWindow ? barButtons(front) : []],
  ]
  return { front, around }
}

let told: string[] = []

function follow(): void {
  const { front, around } = look()
  if (view && (view.window !== front || visitors.size === 0)) {
    view.leave()
    view = undefined
  }
  if (front && !view && visitors.size > 0) {
    view = new View(front, waiting, (copied) => hand?.tell(['copied', copied]))
    giveSize()
    view.see((pictures) => pictures.follow())
  }
  const texts = around.map((message) => JSON.stringify(message))
  for (const [at, message] of around.entries())
    if (texts[at] !== told[at]) for (const visitor of visitors) visitor.tell(message)
  told = texts
}

function giveSize(): void {
  const size = hand?.size
  if (size) view?.see((pictures) => pictures.fit(size))
}

const followed = new WeakSet<BaseWindow>()
let isAwaited = false

/** Looks again after all that happens in one go. */
function noteChange(): void {
  if (isAwaited || visitors.size === 0) return
  isAwaited = true
  setImmediate(() => {
    isAwaited = false
    for (const window of BaseWindow.getAllWindows()) {
      if (followed.has(window)) continue
      followed.add(window)
      for (const change of WINDOW_CHANGES) window.on(change, noteChange)
    }
    follow()
  })
}

app.on('web-contents-created', noteChange)
acceleratorChanges.on('changed', noteChange)
trayChanges.on('changed', noteChange)
nativeTheme.on('updated', noteChange)

// In the page's own pixels.
standingBar.places = ({ webContents }) => hand?.menuPlaces.map((left) => left / 1.2 ** webContents.getZoomLevel())
standingBar.marks = (key) => {
  for (const visitor of visitors) visitor.tell(['menu', key])
}

otherClipboard.paste = () => {
  hand?.tell(['paste'])
  return hand !== undefined
}

export function enter(visitor: Visitor): void {
  visitors.add(visitor)
  hand ??= visitor
  for (const message of look().around) visitor.tell(message)
  noteChange()
}

export function leave(visitor: Visitor): void {
  visitors.delete(visitor)
  wait(visitor, false)
  if (hand === visitor) {
    hand = [...visitors].at(-1)
    giveSize()
  }
  follow()
}

/** Whether the visitor waits for a picture: a slow line or a hidden tab gets no more than it takes. */
export function wait(visitor: Visitor, isWaiting: boolean): void {
  if (isWaiting) waiting.add(visitor)
  else waiting.delete(visitor)
  view?.see((pictures) => pictures.follow())
}

export const isHand = (visitor: Visitor): boolean => hand === visitor

/** The window in which this visitor now does something. */
export function handOf(visitor: Visitor): View | undefined {
  if (hand !== visitor) {
    hand = visitor
    giveSize()
  }
  return view
}

export function resize(visitor: Visitor, size: Size): void {
  visitor.size = size
  hand = visitor
  giveSize()
}

export function openMenu(visitor: Visitor, key: string): void {
  const window = handOf(visitor)?.window
  if (window instanceof BrowserWindow) switchBarMenu(window, key)
}
