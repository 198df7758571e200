import type { MouseEvent } from 'react'

const CONTROL = 'input:enabled, button:enabled'

/**
 * For `onClickCapture` of a list. When a key press removes or disables the row that has the focus, the focus goes to the
 * row in its place, and not back to the top of a long dialog.
 */
export function keepFocusInList({ currentTarget: list, target, detail: mouseClicks }: MouseEvent<HTMLElement>): void {
  const row = (target as Element).closest('li')
  if (!row || mouseClicks > 0) return
  const at = [...list.children].indexOf(row)
  const group = list.closest('section, fieldset')
  requestAnimationFrame(() => {
    if (row.isConnected && row.querySelector(CONTROL)) return
    const rows = list.isConnected ? [...list.children] : []
    const nearest = [...rows.slice(at), ...rows.slice(0, at).reverse(), group]
    const control = nearest.map((near) => near?.querySelector<HTMLElement>(CONTROL)).find(Boolean)
    control?.focus()
  })
}
