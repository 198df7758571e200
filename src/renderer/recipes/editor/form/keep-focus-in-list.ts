import type { MouseEvent } from 'react'

/**
 * For `onClickCapture` of a list. When a key press removes the row that has the focus, the focus goes to the row in its
 * place, and not back to the top of a long dialog.
 */
export function keepFocusInList({ currentTarget: list, target, detail: mouseClicks }: MouseEvent<HTMLElement>): void {
  const row = (target as Element).closest('li')
  if (!row || mouseClicks > 0) return
  const at = [...list.children].indexOf(row)
  const group = list.closest('section, fieldset')
  requestAnimationFrame(() => {
    if (row.isConnected) return
    const near = list.isConnected ? (list.children[at] ?? list.lastElementChild) : group
    near?.querySelector<HTMLElement>('input, button:enabled')?.focus()
  })
}
