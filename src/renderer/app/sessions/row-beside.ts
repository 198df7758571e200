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
    if (!document.activeElement?.matches('input, textarea, iframe, [contenteditable]'))
      (button as HTMLElement | null | undefined)?.focus()
  }
}
