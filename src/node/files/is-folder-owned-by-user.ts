import { lstatSync } from 'node:fs'

/**
 * Whether a folder belongs to the user. In a shared folder such as /tmp, anyone may have created one with this name.
 */
export function isFolderOwnedByUser(path: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false })
  return found?.isDirectory() === true && (!process.getuid || found.uid === process.getuid())
}
