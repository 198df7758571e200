import { closeSync, constants, fstatSync, lstatSync, openSync, readFileSync, realpathSync, type Stats } from 'node:fs'
import { type FileHandle, open, realpath } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, resolve } from 'node:path'
import { isInside } from '../folders/path-roots.ts'
import { isMissing } from './is-missing.ts'

/** More than people write into one text. */
const LONG_TEXT_BYTES = 16 * 2 ** 20

/** Where a path below a folder really leads, or nothing when that is elsewhere. It fails for what is not there. */
export async function realPathInside(folder: string, path: string): Promise<string | null> {
  const root = await realpath(folder)
  if (!isInside(resolve(folder, path), resolve(folder))) return null
  const found = await realpath(resolve(folder, path))
  return isInside(found, root) ? found : null
}

/** Refuses a path that is not below a folder, or that a link leads out of it. The file itself may be yet to come. */
export function demandInside(folder: string, path: string): void {
  if (!leadsInside(folder, path)) throw new Error(`${path} leads out of ${folder}.`)
}

function leadsInside(folder: string, path: string): boolean {
  if (!isInside(path, folder)) return false
  // Its links are the person's own.
  if (resolve(folder) === homedir()) return true
  let known = path
  while (!lstatSync(known, { throwIfNoEntry: false })) known = dirname(known)
  // The folder itself is yet to be made.
  if (!isInside(known, folder)) return true
  try {
    return isInside(realpathSync(known), realpathSync(folder))
  } catch (error) {
    if (isMissing(error)) return false
    throw error
  }
}

/** Nothing for a folder or a pipe, which could keep its reader waiting. It fails for a link. */
export async function openRegularFile(path: string): Promise<FileHandle | null> {
  const { O_NOFOLLOW = 0, O_NONBLOCK = 0, O_RDONLY } = constants
  const file = await open(path, O_RDONLY | O_NOFOLLOW | O_NONBLOCK)
  try {
    if ((await file.stat()).isFile()) return file
  } catch (error) {
    await file.close()
    throw error
  }
  await file.close()
  return null
}

/** The whole of a regular file that really lies below a folder; nothing for any other. It fails for what is not there. */
export async function readFileInside(folder: string, path: string): Promise<Buffer | null> {
  const found = await realPathInside(folder, path)
  const file = found && (await openRegularFile(found))
  if (!file) return null
  try {
    return await file.readFile()
  } finally {
    await file.close()
  }
}

/**
 * Whoever wrote a file may have put a link to something in its place that never ends, or a pipe that keeps its reader
 * waiting: such a file, and one that is too long, fail.
 */
function checkReadable(path: string, found: Stats, mostBytes: number): void {
  // A folder fails by itself, with the system's own word for it.
  if (!found.isFile() && !found.isDirectory()) throw new Error(`${path} is not a file that can be read.`)
  if (found.size > mostBytes) throw new Error(`${path} is too long to be read.`)
}

const { O_NONBLOCK = 0, O_RDONLY } = constants
const AT_ONCE = O_RDONLY | O_NONBLOCK

/** The whole of a file that anybody may have written. It fails for what is not there. */
export function readForeignFile(path: string, mostBytes = LONG_TEXT_BYTES): Buffer {
  const file = openSync(path, AT_ONCE)
  try {
    checkReadable(path, fstatSync(file), mostBytes)
    return readFileSync(file)
  } finally {
    closeSync(file)
  }
}

/** The same as a text, and this process goes on while the disk works. */
export async function readForeignText(path: string, mostBytes = LONG_TEXT_BYTES): Promise<string> {
  const file = await open(path, AT_ONCE)
  try {
    checkReadable(path, await file.stat(), mostBytes)
    return await file.readFile('utf8')
  } finally {
    await file.close()
  }
}

/** The text of such a file, or undefined when there is none. */
export function readTextFile(path: string, mostBytes?: number): string | undefined {
  try {
    return readForeignFile(path, mostBytes).toString()
  } catch (error) {
    if (isMissing(error)) return undefined
    throw error
  }
}

/** The same for a folder that others fill, such as a cloned project. It fails when links lead out of that. */
export function readTextInside(folder: string, path: string, mostBytes?: number): string | undefined {
  demandInside(folder, path)
  return readTextFile(path, mostBytes)
}
