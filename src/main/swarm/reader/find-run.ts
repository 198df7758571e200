import { readdir, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { textOrNull } from '../../../shared/checks.ts'
import { membersOf } from '../../../shared/is-record.ts'
import { parsedJson } from '../../../shared/parsed-json.ts'
import { withinReach } from '../../files/shares.ts'
import { expandHome } from '../../folders/path-roots.ts'
import { statsOf, statsOfOne, textOfFile } from './stats-of.ts'

const LOG = /^run-(.*)\.jsonl$/
/** Of a build that writes its log beside `.swarm`. */
const OTHER_LOG = 'run.jsonl'

/** The folder in which a run's files are, and which run its engine says is the current one. */
async function resolveSwarmDir(workingDir: string) {
  const own = join(expandHome(workingDir), '.swarm')
  const said = parsedJson(await textOfFile(join(own, 'current-run.json')))
  const { run_id, dir } = membersOf(said)
  const pinnedRunId = textOrNull(run_id)
  const elsewhere = textOrNull(dir) && join(expandHome(dir as string), '.swarm')
  const isThere = elsewhere && (await stat(elsewhere).catch(() => null))?.isDirectory()
  return {
    swarmDir: isThere ? elsewhere : own,
    pinnedRunId,
    pinnedRunFile: pinnedRunId && `run-${pinnedRunId}.jsonl`,
    hadBreadcrumb: said !== undefined,
  }
}

export interface FoundRun {
  runId: string
  swarmDir: string
  /** Its event log, beside which its heartbeat is. */
  log: string
  mtime: number
}

/** The current run of a working folder, or else the newest. */
export async function findRun(workingDir: string): Promise<FoundRun | null> {
  // A few looks that get no answer would hold up all other files, and the end of Vesk.
  if ((await withinReach([expandHome(workingDir)])).length === 0) return null
  const { swarmDir, pinnedRunId, pinnedRunFile, hadBreadcrumb } = await resolveSwarmDir(workingDir)
  const names = (await readdir(swarmDir).catch(() => [])).filter((name) => LOG.test(name))
  const stats = await statsOf(names.map((name) => join(swarmDir, name)))
  const logs = names.flatMap((name, at) => (stats[at] ? [{ name, mtime: stats[at].mtimeMs }] : []))
  if (logs.length === 0) {
    const log = join(dirname(swarmDir), OTHER_LOG)
    const found = hadBreadcrumb ? await statsOfOne(log) : undefined
    return found ? { runId: pinnedRunId ?? 'bench', swarmDir, log, mtime: found.mtimeMs } : null
  }
  const { name, mtime } =
    logs.find((log) => log.name === pinnedRunFile) ??
    logs.reduce((newest, log) => (log.mtime > newest.mtime ? log : newest))
  return { runId: LOG.exec(basename(name))![1]!, swarmDir, log: join(swarmDir, name), mtime }
}
