import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { errorText } from '../../../shared/error-text.ts'
import { psEnvironment } from '../../backend/ps-environment.ts'
import { mainLog } from '../../log/main-log.ts'
import { benchmarkWorkDir } from '../folders.ts'
import { readSessionIndex } from '../ledger/session-index.ts'
import { sessionRunFolder } from '../ledger/session-rows.ts'
import { abandonedPids, markedPids, parseProcessList } from './process-tree.ts'

/** What `parseProcessList` reads. */
export const LIST_PROCESSES = ['ps', ['-axwwo', 'pid=,ppid=,args=']] as const
const ROOM = 64 * 1024 * 1024

const listProcesses = async () =>
  parseProcessList((await promisify(execFile)(...LIST_PROCESSES, { maxBuffer: ROOM, env: psEnvironment() })).stdout)

/** Nothing when it has ended, by this or before. */
export function kill(pid: number): string | undefined {
  try {
    process.kill(pid, 'SIGKILL')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ESRCH') return `${pid}: ${errorText(error)}`
  }
}

/** The runner leads a group of its own, which most of what it starts stays in. */
export const killGroup = (runner: number): boolean => kill(-runner) === undefined

/**
 * Ends what a runner that is gone has left. It would go on asking models unseen, and as long as it holds the runner's
 * output, the run does not end.
 */
export async function endLeftovers(runner: number, workdir: string): Promise<void> {
  killGroup(runner)
  try {
    for (const pid of markedPids(workdir, await listProcesses())) kill(pid)
  } catch (error) {
    mainLog.warn('What a benchmark has left could not be looked for:', error)
  }
}

/** Ends the runs of a Vesk that was killed. Nobody hears of their end, and the next build needs their folder. */
export async function endAbandonedRuns(): Promise<void> {
  const running = readSessionIndex().filter(({ outcome }) => outcome === 'running')
  if (running.length === 0) return
  try {
    const folders = running.flatMap((row) => sessionRunFolder(row) ?? [])
    const pids = abandonedPids(benchmarkWorkDir(), folders, await listProcesses())
    for (const pid of pids) kill(pid)
    if (pids.length > 0) mainLog.info(`[benchmark] ended what an earlier start had left running: ${pids.join(',')}`)
  } catch (error) {
    mainLog.warn('Abandoned benchmark runs could not be looked for:', error)
  }
}
