import {
  accessSync,
  chmodSync,
  closeSync,
  constants,
  fchmodSync,
  fchownSync,
  fsync,
  fsyncSync,
  openSync,
  readdirSync,
  readlinkSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFile,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { isMissing } from './is-missing.ts'
import { isProcessAlive } from './is-process-alive.ts'

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code

/** The file that a write to this path reaches, which may not be there yet. */
function followLinks(path: string, hops = 40): string {
  try {
    return realpathSync(path)
  } catch (error) {
    if (!isMissing(error)) throw error
  }
  let target: string
  try {
    target = readlinkSync(path)
  } catch {
    return path
  }
  if (hops === 0) throw new Error(`Too many links lead on from ${path}`)
  return followLinks(resolve(dirname(path), target), hops - 1)
}

/** A folder that takes no new file, or a file that cannot be replaced, such as one mounted on its own. */
const refusesReplacement = (error: unknown) =>
  ['EACCES', 'EPERM', 'EROFS', 'EBUSY', 'ENAMETOOLONG'].includes(codeOf(error) ?? '')

interface Options {
  mode?: number
}

/**
 * Replaces a file's whole content. Whoever reads it, ends this process at any moment, or cuts the power, finds the old
 * content or the new one. Links are followed, and an existing file keeps its mode unless another one is asked for.
 */
export function writeFileSafely(path: string, content: string | Uint8Array, { mode }: Options = {}): void {
  const replacement = beginReplacement(path, mode)
  if (replacement.isSpecial) {
    writeFileSync(path, content)
    return
  }
  try {
    const descriptor = replacement.open()
    writeFileSync(descriptor, content)
    fsyncSync(descriptor)
    replacement.finish()
  } catch (error) {
    replacement.recover(error, content)
  }
}

/**
 * The same, and this process goes on while the disk works. The old content stays when `isWanted` no longer says so in the
 * end. Only one such write of a file may run at a time.
 */
export async function writeFileSafelyMeanwhile(
  path: string,
  content: string | Uint8Array,
  { mode, isWanted }: Options & { isWanted: () => boolean },
): Promise<void> {
  const replacement = beginReplacement(path, mode)
  if (replacement.isSpecial) {
    writeFileSync(path, content)
    return
  }
  try {
    const descriptor = replacement.open()
    await write(descriptor, content)
    await sync(descriptor)
    if (isWanted()) replacement.finish()
    else replacement.giveUp()
  } catch (error) {
    if (isWanted()) replacement.recover(error, content)
    else replacement.giveUp()
  }
}

const write = promisify(writeFile)
const sync = promisify(fsync)

/** The new content is written beside the file, and then takes its place. */
function beginReplacement(path: string, mode: number | undefined) {
  const file = followLinks(path)
  const present = statSync(file, { throwIfNoEntry: false })
  if (present) accessSync(file, constants.W_OK)
  const beside = join(dirname(file), `.${basename(file)}.${process.pid}.tmp`)
  let descriptor: number | undefined

  const close = () => {
    if (descriptor !== undefined) closeSync(descriptor)
    descriptor = undefined
  }
  const giveUp = () => {
    attempt(close)
    attempt(() => rmSync(beside, { force: true }))
  }
  return {
    /** Nothing can take the place of a folder or a pipe. */
    isSpecial: present !== undefined && !present.isFile(),
    open() {
      removeLeftovers(file)
      rmSync(beside, { force: true })
      descriptor = openSync(beside, 'wx', mode ?? (present ? 0o600 : 0o666))
      const opened = descriptor
      if (present) {
        attempt(() => fchownSync(opened, present.uid, present.gid))
        attempt(() => fchmodSync(opened, mode ?? present.mode & 0o7777))
      }
      return opened
    },
    finish() {
      close()
      renameSync(beside, file)
    },
    giveUp,
    recover(error: unknown, content: string | Uint8Array) {
      giveUp()
      if (!refusesReplacement(error)) throw error
      if (present && mode !== undefined) chmodSync(file, mode)
      writeFileSync(file, content, { mode })
    },
  }
}

/** For what only some people and file systems may do, and nothing depends on. */
function attempt(action: () => void): void {
  try {
    action()
  } catch {}
}

const swept = new Set<string>()

/** A process that was killed while writing leaves its unfinished file. The next one to write there takes it away. */
export function removeLeftovers(file: string): void {
  if (swept.has(file)) return
  swept.add(file)
  const start = `.${basename(file)}.`
  attempt(() => {
    for (const name of readdirSync(dirname(file))) {
      // Earlier versions wrote them without the first dot.
      const hidden = name.startsWith('.') ? name : `.${name}`
      const pid = hidden.startsWith(start) && /^(\d+)\.tmp$/.exec(hidden.slice(start.length))?.[1]
      if (pid && !isProcessAlive(Number(pid))) rmSync(join(dirname(file), name), { force: true })
    }
  })
}
