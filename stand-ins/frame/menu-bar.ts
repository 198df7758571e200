import { type Chord, chordOf, sameChord } from './accelerators.ts'
import { app } from './app.ts'
import type { BrowserWindow } from './browser-window.ts'
import { registeredChords, runGlobalShortcut } from './global-shortcut.ts'
import { Menu, type MenuItem } from './menu.ts'
import { findItem, iconOf, rowsOf } from './open-menu.ts'
import { answerPanel, type MenuRow, shownPanels, showPanel } from './panels.ts'
import { Tray } from './tray.ts'

/** A menu that can be reached from the bar: one of the application's, the tray's or the dock's. */
interface Entry {
  key: string
  label: string
  icon?: string
  tooltip?: string
  menu: Menu | null
  tray?: Tray
}

function entries(window: BrowserWindow): Entry[] {
  const top = window.hasMenu ? (Menu.getApplicationMenu()?.items ?? []) : []
  return [
    ...top
      .filter((item) => item.visible && item.submenu)
      .map((item) => ({ key: `menu-${item.commandId}`, label: item.label, menu: item.submenu })),
    ...Tray.all().map((tray, index) => ({
      key: `tray-${index}`,
      label: tray.title,
      icon: iconOf(tray.image),
      tooltip: tray.toolTip,
      menu: tray.menu,
      tray,
    })),
  ]
}

let opened: Menu | null = null

function switchTo(menu: Menu | null): void {
  if (opened === menu) return
  opened?.emit('menu-will-close', {})
  opened = menu
  menu?.emit('menu-will-show', {})
}

export const barButtons = (window: BrowserWindow) =>
  entries(window).map(({ menu: _menu, tray: _tray, ...button }) => button)

/** A bar that stands outside the window all the time: where its buttons begin, and what marks the one that is open. */
export const standingBar = {
  places: (_window: BrowserWindow): number[] | undefined => undefined,
  marks: (_key: string | null): void => {},
}

const barOver = ({ webContents }: BrowserWindow) =>
  shownPanels().find(({ panel, page }) => panel.kind === 'bar' && page === webContents)

/** The application menu and the tray, in a bar that comes down over the page when the person asks for it. */
export async function showMenuBar(window: BrowserWindow, key?: string): Promise<void> {
  const buttons = barButtons(window)
  if (buttons.length === 0) return
  const places = standingBar.places(window)
  const chosen = await showPanel(window.webContents, { kind: 'bar', buttons, places, opened: key })
  const menu = opened
  switchTo(null)
  if (!barOver(window)) standingBar.marks(null)
  if (menu) findItem(menu, (item) => item.commandId === chosen)?.click({}, window)
}

/** The rows of one button of the bar, at the moment at which it is opened. */
export function openBarMenu(window: BrowserWindow, key: string): MenuRow[] {
  const entry = entries(window).find((entry) => entry.key === key)
  switchTo(entry?.menu ?? null)
  standingBar.marks(key)
  if (!entry?.menu) entry?.tray?.emit('click', {})
  return entry?.menu ? rowsOf(entry.menu) : []
}

/** Opens a menu of the bar in the place of the one that is open, or closes that. */
export function switchBarMenu(window: BrowserWindow, key: string): void {
  const shown = barOver(window)
  const isOpen = shown && entries(window).find((entry) => entry.key === key)?.menu === opened
  if (shown) answerPanel(shown.id, null)
  if (!isOpen) void showMenuBar(window, key)
}

const eventOf = ({ control, alt, shift, meta }: Chord) => ({
  ctrlKey: control,
  altKey: alt,
  shiftKey: shift,
  metaKey: meta,
  triggeredByAccelerator: true,
})

/** Pages do these themselves, with the person's own selection and clipboard. */
const NATIVE = ['undo', 'redo', 'cut', 'copy', 'paste', 'pasteandmatchstyle', 'selectall']

const itemsWithKeys = (menu: Menu | null): MenuItem[] =>
  (menu?.items ?? []).flatMap((item) => {
    if (item.submenu) return itemsWithKeys(item.submenu)
    const hasKey = item.accelerator && item.registerAccelerator && !NATIVE.includes(item.role?.toLowerCase() ?? '')
    return hasKey ? [item] : []
  })

/** Which key presses mean something, so that a page keeps them from Chromium. */
export function shownAccelerators(window: BrowserWindow): Chord[] {
  const items = window.hasMenu ? itemsWithKeys(Menu.getApplicationMenu()) : []
  return [...registeredChords(), ...items.map(({ accelerator }) => chordOf(accelerator!))]
}

/** On macOS the first item that is enabled has the key. Elsewhere it is the last of all, which keeps it also while disabled. */
function itemFor(chord: Chord) {
  const items = itemsWithKeys(Menu.getApplicationMenu()).filter(({ accelerator }) =>
    sameChord(chordOf(accelerator!), chord),
  )
  return process.platform === 'darwin' ? items.find(({ enabled }) => enabled) : items.at(-1)
}

/** Runs what a key press stands for, and tells whether it stands for anything. */
export function pressAccelerator(window: BrowserWindow | null, chord: Chord): boolean {
  if (runGlobalShortcut(chord)) return true
  const item = window?.hasMenu === false ? undefined : itemFor(chord)
  if (item?.enabled) item.click(eventOf(chord), window ?? undefined)
  return Boolean(item)
}

app.on('will-quit', () => switchTo(null))
