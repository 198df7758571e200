import { mkdirSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { isRecord } from '../../../shared/is-record.ts'
import { parsedJson } from '../../../shared/parsed-json.ts'
import { readFileInside } from '../../files/guarded-read.ts'
import { writeFileSafely } from '../../files/safe-write.ts'

/** The record that a JSON file holds; nothing for any other file, and for none. */
export async function readRecordFile(path: string): Promise<Record<string, unknown> | null> {
  try {
    const value: unknown = JSON.parse(await readFile(path, 'utf8'))
    return isRecord(value) ? value : null
  } catch {
    return null
  }
}

/** The same for a folder in which a model ran commands: nothing is read that lies outside, or that is no file. */
export async function readRecordInside(folder: string, name: string): Promise<Record<string, unknown> | null> {
  const bytes = await readFileInside(folder, name).catch(() => null)
  const value = bytes && parsedJson(bytes.toString())
  return isRecord(value) ? value : null
}

/** For folders of Vesk's own. Where a model has run commands, `writeInside` writes. */
export function writeRecordFile(path: string, value: object): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSafely(path, JSON.stringify(value, null, 2))
}
