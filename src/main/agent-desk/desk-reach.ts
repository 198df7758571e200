import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { realpathSync } from 'node:fs'
import { basename, dirname, relative, resolve } from 'node:path'
import { parse } from 'dotenv'
import type { DeskMarks } from '../../shared/agent-desk/desk-reach.ts'
import type { VevevManifest } from '../../shared/agent-desk/desk-records.ts'
import { isSecretName } from '../../shared/secret-name.ts'
import { readTextFile } from '../files/guarded-read.ts'
import { expandHome } from '../folders/path-roots.ts'

/** The file of the variables for a desk's own commands, if it names one. */
export function environmentFile({ env_file: name }: VevevManifest, dir: string): string | undefined {
  return name?.trim() ? resolve(dir, String(expandHome(name.trim()))) : undefined
}

/** Whether a pull can change a file. */
function isTracked(file: string): boolean {
  try {
    const path = realpathSync(file)
    // A copied repository can name a program there, which git would start to ask what has changed.
    const git = ['-c', 'core.fsmonitor=false', '--literal-pathspecs']
    const words = [...git, 'ls-files', '--error-unmatch', '--', basename(path)]
    return spawnSync('git', words, { cwd: dirname(path) }).status === 0
  } catch {
    return false
  }
}

/** The variables that come with a repository. Of secrets only the names: they are renewed at any time. */
function variablesIn(file: string): string[] {
  const variables = Object.entries(parse((isTracked(file) && readTextFile(file)) || ''))
  return variables.map(([name, value]) => `${name}=${isSecretName(name) ? '•••' : value}`)
}

const markOf = (lines: readonly string[]) => createHash('sha256').update(JSON.stringify(lines)).digest('hex')

/**
 * What the definition of a desk has it run, looked up and marked anew. What these commands start in turn is the folder's
 * own, as with a Makefile.
 */
export function reachOf(manifest: VevevManifest, folder: string) {
  // Where its commands really run.
  const dir = realpathSync(folder)
  const { guard = [], poll = [], close = [], post, env_file, extensions = [] } = manifest
  const command = post?.command?.trim()
  const file = environmentFile(manifest, dir)
  const variables = file ? variablesIn(file) : []
  const named: Record<string, readonly string[]> = {
    ...{ guard, poll, post: command ? [command, post?.approval ?? 'human'] : [], close, extensions },
    env_file: env_file?.trim() ? [env_file.trim()] : [],
    // A variable can make another command of one.
    ...(file && { [`./${relative(dir, file)}`]: variables }),
  }
  const marks: DeskMarks = Object.fromEntries(
    Object.entries(named).flatMap(([name, lines]) => (lines.length > 0 ? [[name, markOf(lines)]] : [])),
  )
  return { variables, marks }
}
