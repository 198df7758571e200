import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Heartbeat } from '../../../shared/swarm/heartbeat-liveness'
import { statsOfOne } from './stats-of'

const EXITED = 'EXITED:'

/** The last sign of life of the engine that writes an event log, which it leaves beside that. */
export async function readHeartbeat(log: string): Promise<Heartbeat> {
  const path = join(dirname(log), 'heartbeat')
  try {
    const word = (await readFile(path, 'utf8')).trim()
    const heartbeatExited = word.startsWith(EXITED)
    const said = Date.parse(heartbeatExited ? word.slice(EXITED.length) : word)
    const heartbeat = Number.isNaN(said) ? ((await statsOfOne(path))?.mtimeMs ?? null) : said
    return { heartbeat, heartbeatExited }
  } catch {
    return { heartbeat: null, heartbeatExited: false }
  }
}
