import {
  closeSync,
  constants,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  realpathSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { join, sep } from 'node:path'

/*
 * For folders that others fill, such as a copied project. A link planted there could lead a write to any file of the
 * person, so nothing is written through one.
 */

/** A folder below another, made when it is missing; nothing when links lead out of that other one. */
export function folderInside(root: string, ...names: string[]): string | null {
  const realRoot = realpathSync(root)
  const within = realRoot.endsWith(sep) ? realRoot : realRoot + sep
  let folder = realRoot
  for (const name of names) {
    mkdirSync(join(folder, name), { recursive: true })
    folder = realpathSync(join(folder, name))
    if (!folder.startsWith(within)) return null
  }
  return folder
}

function demandFolder(root: string, folders: string[]): string {
  const folder = folderInside(root, ...folders)
  if (!folder) throw new Error(`${join(root, ...folders)} leads out of ${root}.`)
  return folder
}

/** A file's folders below a root, and its name at the end. */
type PathInside = [...folders: string[], name: string]

const parted = (path: PathInside) => ({ folders: path.slice(0, -1), name: path.at(-1)! })

/** Replaces a file whole. A link in its place is replaced too, and what it led to stays as it is. */
export function writeInside(root: string, path: PathInside, content: string, { mode = 0o666 } = {}): void {
  const { folders, name } = parted(path)
  const folder = demandFolder(root, folders)
  const beside = join(folder, `.${name}.${process.pid}.tmp`)
  rmSync(beside, { force: true })
  const descriptor = openSync(beside, 'wx', mode)
  try {
    try {
      writeFileSync(descriptor, content)
      fsyncSync(descriptor)
    } finally {
      closeSync(descriptor)
    }
    renameSync(beside, join(folder, name))
  } catch (error) {
    rmSync(beside, { force: true })
    throw error
  }
}

/** Opens a file to write at its end. It fails for a link. */
export function openToAppendInside(root: string, path: PathInside, { mode = 0o666 } = {}): number {
  const { folders, name } = parted(path)
  const { O_APPEND, O_CREAT, O_NOFOLLOW = 0, O_WRONLY } = constants
  return openSync(join(demandFolder(root, folders), name), O_WRONLY | O_APPEND | O_CREAT | O_NOFOLLOW, mode)
}

export function appendInside(root: string, path: PathInside, text: string): void {
  const descriptor = openToAppendInside(root, path)
  try {
    writeFileSync(descriptor, text)
  } finally {
    closeSync(descriptor)
  }
}

/** Removes a file, or the link in its place. One that is not there is fine. */
export function removeInside(root: string, path: PathInside): void {
  const { folders, name } = parted(path)
  if (!existsSync(join(root, ...folders))) return
  rmSync(join(demandFolder(root, folders), name), { force: true })
}
