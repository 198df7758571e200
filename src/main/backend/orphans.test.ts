import { expect, it } from 'vitest'
import { type ProcessTable, reapOrphanedBackends } from './orphans.ts'

const words = 'serve --tls --platform desktop --host 127.0.0.1 --port 4000 --exit-when-stdin-closes'
const started = 'Mon Jan  5 10:00:00 2026'

interface Fake {
  parent?: number
  uid?: number
  started?: string
  program?: string
  words?: string
  /** The first signal that makes the process exit. */
  endsFrom?: string
  /** Whether another program has taken the process's PID by the time it is checked. */
  replaced?: boolean
}

const reap = async (processes: Record<number, Fake>) => {
  const table = new Map(Object.entries(processes))
  const signals: string[] = []
  const said: string[] = []
  const say = (text: unknown) => void said.push(String(text))
  const system: ProcessTable = {
    uid: 500,
    async ps(args) {
      const listed = args.includes('-p') ? args[args.indexOf('-p') + 1]!.split(',') : [...table.keys()]
      return listed
        .filter((pid) => table.has(pid))
        .map((pid) => {
          const { parent = 1, uid = 500, replaced, program = '/app/bin/qva', ...row } = table.get(pid)!
          const since = replaced && args.includes('-p') ? 'Tue Jan  6 11:00:00 2026' : started
          return `${pid.padStart(6)} ${parent} ${uid} ${since} ${program} ${row.words ?? words}`
        })
        .join('\n')
    },
    kill(pid, signal) {
      signals.push(`${pid} ${signal}`)
      if ((table.get(String(pid))?.endsFrom ?? 'SIGTERM') === signal) table.delete(String(pid))
    },
  }
  const log = { info: say, warn: say, error: say }
  return { ...(await reapOrphanedBackends('/app/bin/qva', log, 150, system)), signals, said }
}

it('stops engines that a crashed Vesk left behind, and no other processes', async () => {
  const { reaped, survived, otherBundles, signals, said } = await reap({
    10: {},
    11: { program: '/app/bin/vesk', endsFrom: 'SIGKILL' },
    12: { endsFrom: 'nothing' },
    20: { parent: 4242 },
    21: { uid: 501 },
    22: { words: 'serve --platform server --host 0.0.0.0' },
    23: { program: '/usr/bin/editor /app/bin/qva' },
    24: { replaced: true },
    30: { program: '/other/copy/qva' },
  })
  expect(reaped).toEqual([
    { pid: 10, signal: 'SIGTERM' },
    { pid: 11, signal: 'SIGKILL' },
  ])
  expect(survived).toEqual([12])
  expect(otherBundles.map(({ pid }) => pid)).toContain(30)
  expect(signals).toEqual(['10 SIGTERM', '11 SIGTERM', '12 SIGTERM', '11 SIGKILL', '12 SIGKILL'])
  expect(said.at(-1)).toBe('[orphan-marlod] stopped 2 orphaned marlod of /app/bin/qva: 10 (SIGTERM), 11 (SIGKILL)')
})

it('stops no process if no engine was left behind', async () => {
  expect(await reap({ 20: { parent: 4242 } })).toMatchObject({ reaped: [], signals: [] })
})
