import { app, Menu, type MenuItemConstructorOptions, nativeImage, type Tray } from 'electron'
import { ASSISTANT_DISPLAY_NAME } from '../../shared/product.ts'
import { cascadeWindows } from '../menus/cascade-windows.ts'
import { findImage } from '../menus/images.ts'
import { showView } from '../windows/chat-window.ts'
import { isUpdateAvailable } from './update-state.ts'

let tray: Tray | null = null
let engineItems: MenuItemConstructorOptions[] = []
let onWillShow = () => {}
let isOpen = false
let rebuildWhenClosed = false

/** The icon of the tray while there is one; null when it was taken away. */
export function setTray(next: Tray | null): void {
  tray = next
  isOpen = false
  rebuildWhenClosed = false
  showUpdateInTray()
}

export const hasTrayIcon = (): boolean => tray !== null

/** The words beside the icon, which only macOS has. Digits of one width keep a changing rate from jittering. */
export function setTrayTitle(title: string): void {
  if (process.platform === 'darwin') tray?.setTitle(title, { fontType: 'monospacedDigit' })
}

/** A copy that was given its version by hand never offers another one in its tray. */
const offersUpdate = () => isUpdateAvailable() && !process.env.MARLO_VERSION

/** Gives the tray the icon, the tooltip and the menu that fit what is known of updates. */
export function showUpdateInTray(): void {
  if (!tray) return
  const available = offersUpdate()
  const path = findImage(available ? 'iconTemplateUpdate.png' : 'iconTemplate.png')
  if (path) {
    const image = nativeImage.createFromPath(path)
    if (process.platform === 'darwin') image.setTemplateImage(true)
    tray.setImage(image)
  }
  tray.setToolTip(available ? `${ASSISTANT_DISPLAY_NAME} - Update Available` : ASSISTANT_DISPLAY_NAME)
  rebuildTrayMenu(available)
}

/** The rows that tell what the local engine does, above the menu's own items. */
export function setTrayEngineItems(items: MenuItemConstructorOptions[], willShow: () => void): void {
  engineItems = items
  onWillShow = willShow
  rebuildTrayMenu(offersUpdate())
}

/** An open menu stays as it is: it is built again once it has closed. */
function rebuildTrayMenu(updateAvailable: boolean): void {
  if (!tray) return
  if (isOpen) {
    rebuildWhenClosed = true
    return
  }
  const menu = Menu.buildFromTemplate([
    ...engineItems,
    ...(engineItems.length > 0 ? [{ type: 'separator' } as const] : []),
    ...(updateAvailable ? [{ label: 'Update Available...', click: () => void showView('settings', 'update') }] : []),
    { label: 'Show Window', click: cascadeWindows },
    { type: 'separator' },
    { label: 'Quit', click: () => app.quit() },
  ])
  menu.on('menu-will-show', () => {
    isOpen = true
    onWillShow()
  })
  menu.on('menu-will-close', () => {
    isOpen = false
    if (!rebuildWhenClosed) return
    rebuildWhenClosed = false
    setImmediate(() => rebuildTrayMenu(offersUpdate()))
  })
  tray.setContextMenu(menu)
}
