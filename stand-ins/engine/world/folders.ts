import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, normalize } from 'node:path'
import { expandHome } from '../../../src/main/folders/path-roots.ts'
import { refused } from '../failures.ts'

/** A folder that a client named: a full path, one that begins with "~", or nothing for the home folder. */
export function fullPath(given: string): string {
  const path = given.trim() ? String(expandHome(given.trim())) : homedir()
  if (!isAbsolute(path)) throw refused(`“${given}” is not the full path of a folder.`)
  return normalize(path)
}

/** A chat's folder may have been moved since, and is not made anew in its old place. */
export function demandFolder(path: string) {
  if (!existsSync(path)) throw new Error(`The folder ${path} is not there.`)
}
