import { lstatSync } from 'node:fs'

/** Whether a folder is the person's. In one that all users share, anybody may have taken its name. */
export function isOwnFolder(path: string): boolean {
  const found = lstatSync(path, { throwIfNoEntry: false })
  return found?.isDirectory() === true && (!process.getuid || found.uid === process.getuid())
}
