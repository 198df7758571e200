import { createHash } from 'node:crypto'
import { chmodSync, mkdirSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isOwnFolder } from '../../../src/main/files/is-own-folder.ts'
import { isProcessAlive } from '../../../src/main/files/is-process-alive.ts'

/** Changes take seconds. An older claim was left by a crash, and another program may have the number of that process. */
const LONGEST_CHANGE_MS = 120_000

/** The same for everybody who reaches the file, also by a link or in other capitals. */
function placeOnDisk(file: string): string {
  try {
    return realpathSync.native(file)
  } catch {
    return join(realpathSync.native(dirname(file)), basename(file))
  }
}

/**
 * Every Vesk of the person looks here, and nobody else can: another's claim would be waited for. It is a folder of their
 * own, since looking through thousands of other files takes long.
 */
function claimsFolder(): string {
  const folder = join(homedir(), '.cache/vesk-changes')
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  if (!isOwnFolder(folder)) throw new Error(`${folder} is somebody else’s.`)
  chmodSync(folder, 0o700)
  return folder
}

/**
 * Waits until no other process changes the file, and gives what ends the claim. This process claims it once at a time.
 *
 * Each writes its claim before it looks for those of others, and takes it back when it finds one: so two never miss each
 * other. A claim that a crash left can be removed by anybody, since no name comes twice.
 */
export async function claimFile(file: string): Promise<() => void> {
  // Without such a folder the change is made all the same.
  const unclaimed = () => {}
  let folder: string
  try {
    folder = claimsFolder()
  } catch {
    return unclaimed
  }
  // On most Macs, names that differ in capitals only are one file, also while it is yet to be made.
  const place = placeOnDisk(file).toLowerCase()
  const start = `${createHash('sha256').update(place).digest('hex').slice(0, 32)}-`
  const remove = (name: string) => {
    try {
      rmSync(join(folder, name), { force: true })
    } catch {}
  }
  const isClaimedBeside = (mine: string) =>
    readdirSync(folder).some((name) => {
      if (!name.startsWith(start) || name === mine) return false
      const [pid = 0, since = 0] = name.slice(start.length).split('-').map(Number)
      // The clock may have been put back since.
      const isRecent = Math.abs(Date.now() - since) < LONGEST_CHANGE_MS
      if (pid !== process.pid && isRecent && isProcessAlive(pid)) return true
      remove(name)
      return false
    })
  try {
    for (;;) {
      const mine = `${start}${process.pid}-${Date.now()}`
      if (!isClaimedBeside(mine)) {
        writeFileSync(join(folder, mine), '', { flag: 'wx' })
        if (!isClaimedBeside(mine)) return () => remove(mine)
        remove(mine)
      }
      await wait(5 + Math.random() * 20)
    }
  } catch {
    return unclaimed
  }
}
