import { chmodSync, readFileSync } from 'node:fs'
import { errorText } from '../../shared/error-text.ts'
import { isRecord } from '../../shared/is-record.ts'
import { parsedJson } from '../../shared/parsed-json.ts'
import { wholeStart } from '../../shared/whole-start.ts'
import { writeFailure } from '../../shared/write-failure.ts'
import { isMissing } from './is-missing.ts'
import { type DamageNotice, damageNotice, putAside } from './put-aside.ts'
import { writeFileSafely } from './safe-write.ts'

/** A JSON file in which Vesk remembers something for the person. */
export interface JsonFile<T> {
  path: string
  isSound(value: unknown): value is T
  mode?: number
}

const untold: DamageNotice[] = []
let tellNow = () => {}

/** What nobody has been told yet of files that were damaged. */
export const takeDamageNotices = (): DamageNotice[] => untold.splice(0)

/** Called when there is something to tell. */
export function onDamage(listener: () => void): void {
  tellNow = listener
}

/**
 * The stored value, or none when there is no file yet. A damaged file is put aside, and what is still sound of it takes
 * its place.
 */
export function readJsonFile<T>({ path, isSound, mode }: JsonFile<T>): T | undefined {
  let text: string
  try {
    text = readFileSync(path, 'utf8')
  } catch (error) {
    if (isMissing(error)) return undefined
    throw error
  }
  const stored = parsedJson(text)
  if (isSound(stored)) return stored

  const rest = soundMembers(stored ?? wholeStart(text), isSound)
  const aside = putAside(path)
  if (mode !== undefined) chmodSync(aside, mode)
  const notice = damageNotice(path, aside, rest !== undefined)
  console.warn(`${notice.title}. ${notice.message}`)
  untold.push(notice)
  tellNow()
  if (rest !== undefined) write(path, rest, mode)
  return rest
}

/** A record whose members are judged one by one keeps those that are sound. */
function soundMembers<T>(value: unknown, isSound: JsonFile<T>['isSound']): T | undefined {
  if (isSound(value) || !isRecord(value)) return isSound(value) ? value : undefined
  const sound = Object.entries(value).filter(([name, member]) => isSound({ [name]: member }))
  const rest: unknown = Object.fromEntries(sound)
  return sound.length > 0 && isSound(rest) ? rest : undefined
}

/** Reads, changes and writes in one go, so that no other change comes between. What cannot be read now stays as it is. */
export function changeJsonFile<T>(file: JsonFile<T>, change: (stored: T | undefined) => T): T {
  let stored: T | undefined
  try {
    stored = readJsonFile(file)
  } catch (error) {
    throw new Error(`${file.path} was not changed, because it cannot be read: ${errorText(error)}`)
  }
  const value = change(stored)
  write(file.path, value, file.mode)
  return value
}

function write(path: string, value: unknown, mode: number | undefined): void {
  try {
    writeFileSafely(path, JSON.stringify(value, null, 2), { mode })
  } catch (error) {
    throw writeFailure(path, error)
  }
}
