import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { posix, win32 } from 'node:path'
import { promisify } from 'node:util'
import { textOrNull } from '../../../shared/checks.ts'
import type { FleetStatus } from '../../../shared/engine-status/fleet.ts'
import { isRecord } from '../../../shared/is-record.ts'

const FLEET_STATUS_TIMEOUT_MS = 4000

export function findLmsTool(
  home: string,
  searchPath: string,
  platform: NodeJS.Platform,
  exists: (path: string) => boolean,
): string | null {
  const { join, delimiter } = platform === 'win32' ? win32 : posix
  const names = platform === 'win32' ? ['lms.exe', 'lms.cmd', 'lms'] : ['lms']
  const folders = searchPath.split(delimiter).filter(Boolean)
  const places = folders.flatMap((folder) => names.map((name) => join(folder, name)))
  return [join(home, '.lmstudio', 'bin', 'lms'), ...places].find((path) => exists(path)) ?? null
}

async function runLms(tool: string): Promise<FleetStatus> {
  try {
    const limit = { timeout: FLEET_STATUS_TIMEOUT_MS, killSignal: 'SIGKILL' } as const
    const { stdout } = await promisify(execFile)(tool, ['ps', '--json'], limit)
    const models = (JSON.parse(stdout) as unknown[]).filter(isRecord)
    const pairs = models.map(({ identifier, status }) => [textOrNull(identifier), textOrNull(status)])
    return Object.fromEntries(pairs.filter((pair) => !pair.includes(null)))
  } catch {
    return {}
  }
}

/**
 * Returns a function that reads the status of LM Studio. It only looks for the `lms` tool once, because pages ask for
 * the status every second or two.
 */
export function createFleetStatusReader(log: (line: string) => void): () => Promise<FleetStatus> {
  let tool: string | null | undefined
  return async () => {
    if (tool === undefined) {
      tool = findLmsTool(process.env.HOME || homedir(), process.env.PATH ?? '', process.platform, existsSync)
      if (!tool)
        log(
          '[fleet-status] lms not found (~/.lmstudio/bin/lms or PATH): LM Studio status feed is empty; `lms ps` will not be spawned',
        )
    }
    return tool ? runLms(tool) : {}
  }
}
