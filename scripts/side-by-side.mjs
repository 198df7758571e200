// Keeps processes apart that work in this folder at the same time: two starts, a start and a test, several tests.
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, utimes, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

const TOUCH_MS = 5_000
const SILENT_MS = 60_000

/** Writes a file that says who is at something, until that is over or this process has ended. Fails where one stands. */
function hold(path) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, String(process.pid), { flag: 'wx' })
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

/** What the file says, and when it was touched; nothing when it has gone by now. */
function look(path) {
  try {
    return { pid: Number(readFileSync(path, 'utf8')), touched: statSync(path).mtimeMs }
  } catch {
    return undefined
  }
}

/** Whether somebody is still at it. The file of a process that was killed goes. */
function isHeld(path) {
  const found = look(path)
  if (!found) return false
  // The number of a killed process may be another's by now, which does not touch the file.
  if (seen.get(path)?.touched !== found.touched) seen.set(path, { touched: found.touched, at: performance.now() })
  const isSilent = performance.now() - seen.get(path).at > SILENT_MS
  if (!isSilent && isRunning(found.pid)) return true
  rmSync(path, { force: true })
  return false
}

/** Does something while no other process does anything under the same lock. `waits` is called when it has to wait. */
export async function alone(lock, action, waits) {
  let letGo
  while (!letGo) {
    try {
      letGo = hold(lock)
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
      if (!isHeld(lock)) continue
      waits?.()
      waits = undefined
      await wait(100)
    }
  }
  try {
    return await action()
  } finally {
    letGo()
  }
}

/** Needs what the folder stands for, until the function that it answers is called. */
export const need = (folder) => hold(join(folder, `${process.pid}.${Math.random().toString(36).slice(2)}`))

export const isNeeded = (folder) => existsSync(folder) && readdirSync(folder).some((name) => isHeld(join(folder, name)))
