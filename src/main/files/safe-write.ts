import {
  accessSync,
  chmodSync,
  closeSync,
  constants,
  fchmodSync,
  fchownSync,
  fsyncSync,
  openSync,
  readdirSync,
  readlinkSync,
  realpathSync,
  renameSync,
  rmSync,
  type Stats,
  statSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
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

/**
 * Replaces a file's whole content. Whoever reads it, or ends this process at any moment, finds the old content or the
 * new one. Links are followed, and an existing file keeps its mode unless another one is asked for.
 */
export function writeFileSafely(path: string, content: string | Uint8Array, { mode }: { mode?: number } = {}): void {
  const file = followLinks(path)
  const present = statSync(file, { throwIfNoEntry: false })
  if (present) accessSync(file, constants.W_OK)
  if (present && !present.isFile()) {
    writeFileSync(file, content)
    return
  }

  removeLeftovers(file)
  const beside = join(dirname(file), `.${basename(file)}.${process.pid}.tmp`)
  try {
    writeBeside(beside, content, present, mode)
    renameSync(beside, file)
  } catch (error) {
    attempt(() => rmSync(beside, { force: true }))
    if (!refusesReplacement(error)) throw error
    if (present && mode !== undefined) chmodSync(file, mode)
    writeFileSync(file, content, { mode })
  }
}

function writeBeside(path: string, content: string | Uint8Array, replaced: Stats | undefined, mode?: number): void {
  rmSync(path, { force: true })
  const descriptor = openSync(path, 'wx', mode ?? (replaced ? 0o600 : 0o666))
  try {
    if (replaced) {
      attempt(() => fchownSync(descriptor, replaced.uid, replaced.gid))
      attempt(() => fchmodSync(descriptor, mode ?? replaced.mode & 0o7777))
    }
    writeFileSync(descriptor, content)
    fsyncSync(descriptor)
  } finally {
    closeSync(descriptor)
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
function removeLeftovers(file: string): void {
  if (swept.has(file)) return
  swept.add(file)
  const start = `.${basename(file)}.`
  attempt(() => {
    for (const name of readdirSync(dirname(file))) {
      const pid = name.startsWith(start) && /^(\d+)\.tmp$/.exec(name.slice(start.length))?.[1]
      if (pid && !isProcessAlive(Number(pid))) rmSync(join(dirname(file), name), { force: true })
    }
  })
}
