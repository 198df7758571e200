import { createHash } from 'node:crypto'
import { realpathSync } from 'node:fs'
import { resolve } from 'node:path'
import { parse } from 'dotenv'
import type { DeskMarks } from '../../shared/agent-desk/desk-reach.ts'
import type { VevevManifest } from '../../shared/agent-desk/desk-records.ts'
import { isSecretName } from '../../shared/secret-name.ts'
import { readTextFile } from '../files/guarded-read.ts'
import { expandHome, isInside } from '../folders/path-roots.ts'
import { pathFrom, programsOf } from './desk-programs.ts'

/** The file of the variables for a desk's own commands, if it names one. */
export function environmentFile({ env_file: name }: VevevManifest, dir: string): string | undefined {
  return name?.trim() ? resolve(dir, String(expandHome(name.trim()))) : undefined
}

/** The variables that a desk's folder brings. Of secrets only the names: they are renewed at any time. */
function variablesIn(path: string): string[] {
  const variables = Object.entries(parse(readTextFile(path) ?? ''))
  return variables.map(([name, value]) => `${name}=${isSecretName(name) ? '•••' : value}`)
}

const markOf = (value: string[] | Buffer) =>
  createHash('sha256')
    .update(Array.isArray(value) ? JSON.stringify(value) : value)
    .digest('hex')

/** What a desk runs, and the files in its folder that decide about that. They are looked up and marked anew. */
export function reachOf(manifest: VevevManifest, folder: string) {
  // Where its commands really run.
  const dir = realpathSync(folder)
  const { guard = [], poll = [], close = [], post, env_file, extensions = [] } = manifest
  const command = post?.command?.trim()
  const named = {
    ...{ guard, poll, post: command ? [command, post?.approval ?? 'human'] : [], close, extensions },
    env_file: env_file?.trim() ? [env_file.trim()] : [],
  }
  const file = environmentFile(manifest, dir)
  // A file elsewhere is the person's own.
  const variables = file && (isInside(file, dir) || !/^\s*[~/]/.test(env_file!)) ? variablesIn(file) : []
  const programs = programsOf([...guard, ...poll, ...close, ...(command ? [command] : [])], dir)
  const marks: DeskMarks = Object.fromEntries([
    ...Object.entries(named).flatMap(([name, lines]) => (lines.length > 0 ? [[name, markOf(lines)]] : [])),
    // A variable can make another command of one.
    ...(variables.length > 0 ? [[pathFrom(dir, file!), markOf(variables)]] : []),
    ...Array.from(programs, ([path, program]) => [path, markOf(program)]),
  ])
  return { variables, programs, marks }
}
