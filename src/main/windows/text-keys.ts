import { Menu, type MenuItem, type WebContents } from 'electron'
import { holdsShortcuts } from './held-shortcuts.ts'

/** In a text, GTK selects all or nothing with these, and the menu never hears of them. */
const TEXT_KEY = /^(?:CommandOrControl|CmdOrCtrl|Control|Ctrl)\+([/\\])$/i

const itemWithTextKey = (menu: Menu | null | undefined, key: string): MenuItem | undefined =>
  menu?.items
    .flatMap((item) => (item.submenu ? itemWithTextKey(item.submenu, key) : item) ?? [])
    .findLast(({ accelerator, enabled }) => enabled && TEXT_KEY.exec(accelerator ?? '')?.[1] === key)

/** Gives the menu's items their keys also while the caret stands in a text. */
export function keepTextKeysForMenu(page: WebContents): void {
  if (process.platform !== 'linux') return
  page.on('before-input-event', (event, { type, key, control, alt, shift, meta }) => {
    if (type !== 'keyDown' || !control || alt || shift || meta || holdsShortcuts(page)) return
    const item = itemWithTextKey(Menu.getApplicationMenu(), key)
    if (!item) return
    event.preventDefault()
    item.click({ triggeredByAccelerator: true })
  })
}
