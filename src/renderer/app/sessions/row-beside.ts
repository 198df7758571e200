import { currentOpener } from '../../foundation/kit/opener.ts'

/** Finds the row or card beside the one from which a session is deleted; the answered function goes on from there. */
export function rowBeside(sessionId: string): () => void {
  const row = currentOpener()?.closest(`[data-testid$="-${CSS.escape(sessionId)}"]`)
  const next = row?.nextElementSibling ?? row?.previousElementSibling
  const button = next?.matches('button') ? next : next?.querySelector('button')
  return () => (button as HTMLElement | null | undefined)?.focus()
}
