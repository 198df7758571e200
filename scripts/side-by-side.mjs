// Keeps processes apart that work in this folder at the same time: two starts, a start and a test, several tests.
import { existsSync, mkdirSync, readdirSync, rmSync, statSync, utimes, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const TOUCH_MS = 5_000
const SILENT_MS = 60_000

/** Needs what the folder stands for, until the function that it answers is called or this process has ended. */
export function need(folder) {
  // Each has a file of its own there: whoever clears away what a killed process left takes nobody else's with it.
  const path = join(folder, `${process.pid}.${Math.random().toString(36).slice(2)}`)
  mkdirSync(folder, { recursive: true })
  writeFileSync(path, '')
  const touching = setInterval(() => utimes(path, new Date(), new Date(), () => {}), TOUCH_MS)
  touching.unref()
  const letGo = () => {
    clearInterval(touching)
    process.off('exit', letGo)
    rmSync(path, { force: true })
  }
  process.on('exit', letGo)
  return letGo
}

const isRunning = (pid) => {
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return error.code === 'EPERM'
  }
}

const seen = new Map()

/** Whether somebody is still at it. The file of a process that was killed goes. */
function isHeld(path) {
  const touched = statSync(path, { throwIfNoEntry: false })?.mtimeMs
  if (touched === undefined) return false
  // The number of a killed process may be another's by now, which does not touch the file.
  if (seen.get(path)?.touched !== touched) seen.set(path, { touched, at: performance.now() })
  const isSilent = performance.now() - seen.get(path).at > SILENT_MS
  if (!isSilent && isRunning(Number.parseInt(basename(path), 10))) return true
  rmSync(path, { force: true })
  return false
}

const usersOf = (folder) =>
  existsSync(folder) ? readdirSync(folder).filter((name) => isHeld(join(folder, name))).length : 0

export const isNeeded = (folder) => usersOf(folder) > 0

/** Does something while no other process does anything under the same lock. `waits` is called when it has to wait. */
export async function alone(lock, action, waits) {
  for (;;) {
    if (isNeeded(lock)) {
      waits?.()
      waits = undefined
    } else {
      const letGo = need(lock)
      try {
        // Two that come at once see each other, and try again at different moments.
        if (usersOf(lock) <= 1) return await action()
      } finally {
        letGo()
      }
    }
    await wait(50 + Math.random() * 100)
  }
}
