// The programs of a world are known by their HOME. That variable passes where parents, groups and other variables do
// not: into a detached program, a tool's shell and the server of an extension. On Linux Electron wipes its own from what
// others can read; there its words name the world's profile.
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'

const PATIENCE_MS = 5_000

const onLinux = (home) =>
  readdirSync('/proc').flatMap((name) => {
    if (!/^\d+$/.test(name)) return []
    try {
      const read = (file) => readFileSync(`/proc/${name}/${file}`, 'utf8')
      const [state, parent] = read('stat').split(') ').at(-1).split(' ')
      if (state === 'Z') return []
      const command = read('cmdline').replaceAll('\0', ' ')
      const isAtHome =
        read('environ').split('\0').includes(`HOME=${home}`) || command.includes(` --user-data-dir=${home}/`)
      return { pid: Number(name), parent: Number(parent), command, isAtHome }
    } catch {
      // It has ended meanwhile, or is another user's.
      return []
    }
  })

/** `ps` prints the variables after the arguments. */
const onMac = (home) =>
  execFileSync('ps', ['-xwwE', '-o', 'pid=,ppid=,command='], { encoding: 'utf8', maxBuffer: 2 ** 28 })
    .split('\n')
    .flatMap((line) => {
      const [, pid, parent, command] = /^\s*(\d+)\s+(\d+)\s+(.*)$/.exec(line) ?? []
      if (!command) return []
      return { pid: Number(pid), parent: Number(parent), command, isAtHome: `${command} `.includes(` HOME=${home} `) }
    })

/** What runs with this home folder, and the children of that. Windows does not tell the variables of others. */
export function processesOf(home) {
  const all = { linux: onLinux, darwin: onMac }[process.platform]?.(home) ?? []
  const found = new Set(all.filter(({ isAtHome }) => isAtHome))
  for (const { pid } of found) for (const other of all) if (other.parent === pid) found.add(other)
  return [...found]
}

function tell(pid, signal) {
  try {
    process.kill(pid, signal)
  } catch {
    // It has ended meanwhile.
  }
}

/** Asks each of them to end, kills those that do not, and settles when none is left. */
export async function endProcessesOf(home) {
  const began = performance.now()
  const asked = new Set()
  for (let left = processesOf(home); left.length > 0; left = processesOf(home)) {
    const waited = performance.now() - began
    // One that hangs in the system cannot be ended by anybody.
    if (waited > 6 * PATIENCE_MS) return
    for (const { pid, isAtHome } of left) {
      // A child with another home would be lost from sight once its parent has ended.
      const signal = waited > PATIENCE_MS || !isAtHome ? 'SIGKILL' : 'SIGTERM'
      if (signal === 'SIGTERM' && asked.has(pid)) continue
      asked.add(pid)
      tell(pid, signal)
    }
    await wait(100)
  }
}
