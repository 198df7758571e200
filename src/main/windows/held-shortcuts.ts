import { globalShortcut, type WebContents } from 'electron'

/** What ends the hold of each page that records a shortcut. */
const releases = new Map<WebContents, () => void>()

export const holdsShortcuts = (page: WebContents) => releases.has(page)

export const releaseShortcuts = (page: WebContents) => releases.get(page)?.()

/** Lets a page have the keys of the menu and of the system, until it releases them, loads anew or is gone. */
export function holdShortcuts(page: WebContents, restoreGlobal: () => void): void {
  if (releases.has(page)) return
  const release = () => {
    releases.delete(page)
    page.off('did-finish-load', release).off('destroyed', release)
    if (!page.isDestroyed()) page.setIgnoreMenuShortcuts(false)
    if (releases.size === 0) restoreGlobal()
  }
  releases.set(page, release)
  page.on('did-finish-load', release).on('destroyed', release)
  page.setIgnoreMenuShortcuts(true)
  globalShortcut.unregisterAll()
}
