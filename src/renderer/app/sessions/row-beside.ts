import { currentOpener } from '../../foundation/kit/opener.ts'

/**
 * Finds the row or card beside the one from which a session or folder is removed; the answered function goes on there,
 * unless the person has gone to a field meanwhile.
 */
export function rowBeside(id: string): () => void {
  const row = currentOpener()?.closest(`[data-testid$="-${CSS.escape(id)}"]`)
  const next = row?.nextElementSibling ?? row?.previousElementSibling
  const button = next?.matches('button') ? next : next?.querySelector('button')
  return () => {
    const focused = document.activeElement
    if (focused?.matches('input, textarea, iframe, [contenteditable]')) return
    if (button) (button as HTMLElement).focus()
    // What is removed stands there for a moment yet.
    else if (row?.contains(focused)) (focused as HTMLElement).blur()
  }
}
