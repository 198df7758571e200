import { renameSync } from 'node:fs'
import { basename } from 'node:path'

/** A message to the user about a damaged file. */
export interface DamageNotice {
  title: string
  message: string
}

/** Renames a damaged file, so that it isn't overwritten, and returns its new path. */
export function moveDamagedFileAside(path: string): string {
  const aside = `${path}.corrupt-${Date.now()}`
  renameSync(path, aside)
  return aside
}

export const createDamageNotice = (path: string, aside: string, isPartlyRead: boolean): DamageNotice => ({
  title: `${basename(path)} is damaged`,
  message: `Vesk ${isPartlyRead ? 'recovered what it could' : 'continues without it'}. The damaged file was kept as ${aside}.`,
})
