import { existsSync, statSync } from 'node:fs'
import { readForeignFile } from '../../src/main/files/guarded-read.ts'
import { isMissing } from '../../src/main/files/is-missing.ts'
import { writeFileSafelyMeanwhile } from '../../src/main/files/safe-write.ts'

/** Larger documents fill the memory. */
const LARGEST_FILE = 500 * 2 ** 20

const ATTEMPTS = 5

export function readDocumentFile(file: string): Uint8Array {
  try {
    return new Uint8Array(readForeignFile(file, LARGEST_FILE))
  } catch (error) {
    if (isMissing(error)) throw new Error(`There is no file ${file}.`)
    throw error
  }
}

let turns: Promise<unknown> = Promise.resolve()

/** An agent calls several tools at once; what they save comes one after the other. */
function inTurn<T>(work: () => Promise<T>): Promise<T> {
  const turn = turns.then(work)
  turns = turn.catch(() => {})
  return turn
}

/** Differs as soon as somebody has saved the file, and tells one that is there from none. */
function versionOf(file: string): string {
  const found = statSync(file, { bigint: true, throwIfNoEntry: false })
  return found ? [found.dev, found.ino, found.size, found.mtimeNs, found.ctimeNs].join() : ''
}

/** Says whether the file was written: not when it is no longer the version that the new content was made from. */
async function saveOver(file: string, version: string, data: Uint8Array): Promise<boolean> {
  let isSaved = false
  const isWanted = () => {
    isSaved = versionOf(file) === version
    return isSaved
  }
  await writeFileSafelyMeanwhile(file, data, { isWanted })
  return isSaved
}

/**
 * The person, another program or another chat may save the file while its change is worked out. Then that begins anew
 * with what they saved. With `whenNew` the file may be yet to be made.
 */
export function changeFile(
  file: string,
  change: (present: Uint8Array) => Uint8Array | Promise<Uint8Array>,
  whenNew?: () => Uint8Array,
): Promise<void> {
  return inTurn(async () => {
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      const version = versionOf(file)
      const data = await change(version === '' && whenNew ? whenNew() : readDocumentFile(file))
      if (await saveOver(file, version, data)) return
    }
    throw new Error(`Nothing was saved: ${file} is being changed all the time by another program.`)
  })
}

/** Nobody's file is replaced unasked, also not one that came while this one was made. The place may depend on that. */
export function makeFile(
  place: () => string,
  make: (file: string) => Uint8Array | Promise<Uint8Array>,
  { overwrite }: { overwrite: boolean },
): Promise<string> {
  const demandFree = (file: string) => {
    if (!overwrite && existsSync(file)) throw new Error(`${file} exists already. Set overwrite to replace it.`)
  }
  return inTurn(async () => {
    const first = place()
    demandFree(first)
    const data = await make(first)
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      const file = place()
      const version = versionOf(file)
      demandFree(file)
      if (await saveOver(file, version, data)) return file
    }
    throw new Error(`Nothing was saved: ${first} is being changed all the time by another program.`)
  })
}
