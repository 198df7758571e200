import { existsSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import { readForeignFile } from '../../../src/main/files/guarded-read.ts'
import { isMissing } from '../../../src/main/files/is-missing.ts'
import { writeFileSafelyMeanwhile } from '../../../src/main/files/safe-write.ts'
import { claimFile } from './claim-file.ts'

/** What a tool made. The remarks say what of the wish is not in it. */
export interface Made {
  data: Uint8Array
  remarks: string[]
}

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

/** The same between the servers of several chats, for one file. */
async function whileClaimed<T>(file: string, work: () => Promise<T>): Promise<T> {
  const release = await claimFile(file)
  try {
    return await work()
  } finally {
    release()
  }
}

function demandFolder(file: string): void {
  if (!existsSync(dirname(file))) throw new Error(`There is no folder ${dirname(file)}. Nothing was saved.`)
}

/** Differs as soon as somebody has saved the file, and tells one that is there from none. */
function versionOf(file: string): string {
  const found = statSync(file, { bigint: true, throwIfNoEntry: false })
  return found ? [found.dev, found.ino, found.size, found.mtimeNs, found.ctimeNs].join() : ''
}

/** Says whether the file was written: not when it is no longer the version that the new content was made from. */
const saveOver = (file: string, version: string, data: Uint8Array) =>
  writeFileSafelyMeanwhile(file, data, { isShared: true, isWanted: () => versionOf(file) === version })

/**
 * The person or another program may save the file while its change is worked out. Then that begins anew with what they
 * saved. With `whenNew` the file may be yet to be made.
 */
export function changeFile<M extends Made>(
  file: string,
  change: (present: Uint8Array) => M | Promise<M>,
  whenNew?: () => Uint8Array,
): Promise<M & { file: string }> {
  return inTurn(async () => {
    demandFolder(file)
    return whileClaimed(file, async () => {
      for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
        const version = versionOf(file)
        const made = await change(version === '' && whenNew ? whenNew() : readDocumentFile(file))
        if (await saveOver(file, version, made.data)) return { ...made, file }
      }
      throw new Error(`Nothing was saved: ${file} is being changed all the time by another program.`)
    })
  })
}

/** Nobody's file is replaced unasked, also not one that came while this one was made. The place may depend on that. */
export function makeFile(
  place: () => string,
  make: (file: string) => Made | Promise<Made>,
  { overwrite = false, way = 'Set overwrite to replace it.' }: { overwrite?: boolean; way?: string },
): Promise<Made & { file: string }> {
  const demandFree = (file: string) => {
    demandFolder(file)
    if (!overwrite && existsSync(file)) throw new Error(`${file} exists already. ${way}`)
  }
  return inTurn(async () => {
    const first = place()
    demandFree(first)
    const made = await make(first)
    for (let attempt = 0; attempt < ATTEMPTS; ) {
      const file = place()
      const isSaved = await whileClaimed(file, async () => {
        // Another chat may have taken the free name meanwhile. Many chats at once take many names.
        if (place() !== file) return false
        attempt++
        const version = versionOf(file)
        demandFree(file)
        return saveOver(file, version, made.data)
      })
      if (isSaved) return { ...made, file }
    }
    throw new Error(`Nothing was saved: ${first} is being changed all the time by another program.`)
  })
}
