import { existsSync, mkdirSync, readFileSync, realpathSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { parsedJson } from '../../../src/shared/parsed-json.ts'
import { writeFailure } from '../../../src/shared/write-failure.ts'

/** Only the person reads what the engine keeps. */
const PRIVATE = 0o600

/** Replaces a file's whole content: whoever reads it finds the old one or the new one. */
export function writeWhole(path: string, text: string) {
  try {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    const file = existsSync(path) ? realpathSync(path) : path
    const beside = `${file}.${process.pid}.tmp`
    writeFileSync(beside, text, { mode: PRIVATE })
    renameSync(beside, file)
  } catch (error) {
    throw writeFailure(path, error)
  }
}

/** The text of a file, or undefined when there is none. */
export function readWhole(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
}

const unsaved = new Set<SavedFile>()

/** Nothing that was answered is lost when the engine ends, however it ends by itself. */
export const saveAll = () => {
  for (const file of unsaved) file.save()
}

/** A file that is written again soon after it changed; many changes in a row cost one write. */
export class SavedFile {
  readonly path: string
  readonly #text: () => string
  #timer: NodeJS.Timeout | undefined
  #pause = 20
  #removed = false

  constructor(path: string, text: () => string) {
    this.path = path
    this.#text = text
  }

  changed() {
    if (this.#timer || this.#removed) return
    unsaved.add(this)
    this.#timer = setTimeout(() => this.save(), this.#pause)
  }

  save() {
    if (!this.#timer) return
    this.#forget()
    const began = performance.now()
    writeWhole(this.path, this.#text())
    // A long file is written less often, so that writing takes a small part of the time.
    this.#pause = Math.min(2000, 20 + (performance.now() - began) * 20)
  }

  remove() {
    this.#removed = true
    this.#forget()
    rmSync(this.path, { force: true })
  }

  #forget() {
    clearTimeout(this.#timer)
    this.#timer = undefined
    unsaved.delete(this)
  }
}

/** A record that lives in a JSON file. Change `value`, then say so with `changed`. */
export class SavedRecord<T extends object> extends SavedFile {
  readonly value: T
  /** Called at every change, whoever makes it. */
  readonly watchers = new Set<() => void>()
  /** Of the file as it was last read or written here. */
  #stamp: string

  constructor(path: string, fresh: () => T) {
    super(path, () => JSON.stringify(this.value, null, 1))
    this.#stamp = stampOf(path)
    this.value = readRecord(path) ?? fresh()
  }

  override save() {
    if (!unsaved.has(this)) return
    super.save()
    this.#stamp = stampOf(this.path)
  }

  /** What another process has written to the file since, told once. A change that waits here for its write wins. */
  writtenElsewhere(): T | undefined {
    const stamp = stampOf(this.path)
    if (stamp === this.#stamp || unsaved.has(this)) return undefined
    this.#stamp = stamp
    return parsedJson(readWhole(this.path) ?? '') as T | undefined
  }

  override changed() {
    super.changed()
    for (const watcher of this.watchers) watcher()
  }
}

function stampOf(path: string): string {
  const file = statSync(path, { throwIfNoEntry: false })
  return `${file?.ino} ${file?.mtimeMs}`
}

/** A file that does not parse is set aside, never written over. */
function readRecord<T>(path: string): T | undefined {
  const text = readWhole(path)
  if (text === undefined) return undefined
  try {
    return JSON.parse(text)
  } catch {
    renameSync(path, `${path}.corrupt-${Date.now()}`)
    return undefined
  }
}
