import { realpathSync, statSync } from 'node:fs'
import { isAbsolute, join, resolve } from 'node:path'
import { DESK_STATE_FOLDER } from '../../shared/agent-desk/desk-files.ts'
import { expandHome } from '../folders/path-roots.ts'

/** A desk's folder as a full path. A relative one would mean another folder wherever Vesk is started. */
export function deskFolder(given: unknown): string {
  const path = typeof given === 'string' ? String(expandHome(given.trim())) : ''
  if (!path) throw new Error('no directory given')
  if (!isAbsolute(path)) throw new Error(`“${path}” is not the full path of a folder.`)
  return resolve(path)
}

/** The same for a folder that has to be there. */
export function presentDesk(given: unknown): string {
  const dir = deskFolder(given)
  if (!statSync(dir, { throwIfNoEntry: false })?.isDirectory()) throw new Error(`The folder ${dir} is not there.`)
  return dir
}

/** Whether two paths lead to one folder that is there. */
export function isSameFolder(one: string, other: string): boolean {
  try {
    return realpathSync(one) === realpathSync(other)
  } catch {
    return false
  }
}

/** Where the runner keeps what it knows of a desk. */
export const deskStateDir = (dir: string): string => join(dir, ...DESK_STATE_FOLDER)
