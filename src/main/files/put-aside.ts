import { renameSync } from 'node:fs'
import { basename } from 'node:path'

/** What the person is told of a file that was damaged. */
export interface DamageNotice {
  title: string
  message: string
}

/** Moves a damaged file out of the way, so that nothing is written over it, and answers its new path. */
export function putAside(path: string): string {
  const aside = `${path}.corrupt-${Date.now()}`
  renameSync(path, aside)
  return aside
}

export const damageNotice = (path: string, aside: string, isPartlyRead: boolean): DamageNotice => ({
  title: `${basename(path)} is damaged`,
  message: `Vesk goes on ${isPartlyRead ? 'with what can still be read of it' : 'without it'}. The damaged file is kept as ${aside}.`,
})
