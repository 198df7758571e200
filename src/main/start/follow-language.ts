import { Menu } from 'electron'
import { glancePage } from '../glance/glance-window.ts'
import { setDockMenu } from '../menus/dock.ts'
import { relabelMenu } from '../windows/menu-labels.ts'

/** The window in which the person chose another language loads itself anew. This is what belongs to no window. */
export function followLanguage(): void {
  relabelMenu(Menu.getApplicationMenu()?.items ?? [])
  setDockMenu()
  glancePage()?.reload()
}
