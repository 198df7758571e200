import { currentOpener } from '../../foundation/kit/opener.ts'

/** Finds the row or card beside the one from which a session or folder is removed; the answered function goes on there. */
export function rowBeside(id: string): () => void {
  const row = currentOpener()?.closest(`[data-testid$="-${CSS.escape(id)}"]`)
  const next = row?.nextElementSibling ?? row?.previousElementSibling
  const button = next?.matches('button') ? next : next?.querySelector('button')
  return () => (button as HTMLElement | null | undefined)?.focus()
}
