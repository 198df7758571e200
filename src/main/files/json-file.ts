import { readFileSync } from 'node:fs'
import { errorText } from '../../shared/error-text.ts'
import { writeFailure } from '../../shared/write-failure.ts'
import { isMissing } from './is-missing.ts'
import { writeFileSafely } from './safe-write.ts'

/** A JSON file in which Vesk remembers something for the person. */
export interface JsonFile<T> {
  path: string
  isSound(value: unknown): value is T
  mode?: number
}

/** No value for a missing file; the raw content when it is not what the file should hold. */
function examine<T>({ path, isSound }: JsonFile<T>): { value?: T; damaged?: Buffer } {
  let content: Buffer
  try {
    content = readFileSync(path)
  } catch (error) {
    if (isMissing(error)) return {}
    throw error
  }
  try {
    const value: unknown = JSON.parse(content.toString())
    if (isSound(value)) return { value }
  } catch {
    // The parser's message quotes the file, which may hold a secret.
  }
  return { damaged: content }
}

/** The stored value, or none when there is no file yet. */
export function readJsonFile<T>(file: JsonFile<T>): T | undefined {
  const { value, damaged } = examine(file)
  if (damaged) throw new Error(`The content of ${file.path} is damaged.`)
  return value
}

/**
 * Reads, changes and writes in one go, so that no other change comes between. A damaged file is kept under another name
 * before it is replaced, and one that cannot be read now stays as it is.
 */
export function changeJsonFile<T>(file: JsonFile<T>, change: (stored: T | undefined) => T): T {
  const { path, mode } = file
  let found: ReturnType<typeof examine<T>>
  try {
    found = examine(file)
  } catch (error) {
    throw new Error(`${path} was not changed, because it cannot be read: ${errorText(error)}`)
  }
  const value = change(found.value)
  if (found.damaged) {
    const copy = `${path}.corrupt-${Date.now()}`
    writeFileSafely(copy, found.damaged, { mode })
    console.warn(`The content of ${path} was damaged. It is kept in ${copy}.`)
  }
  try {
    writeFileSafely(path, JSON.stringify(value, null, 2), { mode })
  } catch (error) {
    throw writeFailure(path, error)
  }
  return value
}
