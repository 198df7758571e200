import { readFile } from 'node:fs/promises'
import { resolve, sep } from 'node:path'
import { laneFileName } from '../../shared/swarm/lane-key'
import { expandHome } from '../folders/path-roots'

/** All that a lane thought or said, of which a snapshot holds only the end. */
export async function readSwarmActivityLog(workingDir: unknown, lane: unknown, kind: unknown) {
  if (typeof workingDir !== 'string' || typeof lane !== 'string' || !workingDir || !lane) return null
  const folder = resolve(expandHome(workingDir), '.swarm', 'activity')
  const ending = kind === 'thinking' ? '.think.log' : '.log'
  for (const name of new Set([laneFileName(lane), lane])) {
    const path = resolve(folder, name + ending)
    if (!path.startsWith(folder + sep)) continue
    try {
      const content = await readFile(path)
      return { text: content.toString(), bytes: content.length }
    } catch {}
  }
  return null
}
