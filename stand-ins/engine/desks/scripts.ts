import { spawn } from 'node:child_process'
import { copyFileSync, mkdtempSync, readFileSync, realpathSync } from 'node:fs'
import { basename, join, relative } from 'node:path'
import { stripVTControlCharacters } from 'node:util'
import { parse } from 'dotenv'
import { environmentFile } from '../../../src/main/agent-desk/desk-reach.ts'
import { isInside } from '../../../src/main/folders/path-roots.ts'
import type { VevevManifest } from '../../../src/shared/agent-desk/desk-records.ts'
import { environment } from '../tools/shell.ts'

const TIME_LIMIT_MS = 600_000
const LONGEST = 200_000

export interface ScriptResult {
  /** Null when a signal ended it. */
  code: number | null
  output: string
  /** What went wrong, in the script's words if it has any. */
  complaint: string
}

export type Script = (command: string, signal: AbortSignal) => Promise<ScriptResult>

/** The paths in the desk's folder under which that file is reached: by its name, and where a link leads. */
export function environmentPathsInside(manifest: VevevManifest, dir: string): string[] {
  const path = environmentFile(manifest, dir)
  if (!path) return []
  let real = path
  try {
    real = realpathSync(path)
  } catch {}
  return [...new Set([path, real])].filter((each) => isInside(each, dir)).map((each) => relative(dir, each))
}

/** Runs the desk's own commands, in its folder and with its variables. */
export function scriptsOf(manifest: VevevManifest, dir: string): Script {
  const path = environmentFile(manifest, dir)
  let own: Record<string, string> = {}
  try {
    if (path) own = parse(readFileSync(path))
  } catch {
    throw new Error(`The script environment file ${path} cannot be read.`)
  }
  const env = { ...environment(), ...own }
  return (command, signal) => runScript(command, { cwd: dir, env, signal })
}

interface Place {
  cwd: string
  env: NodeJS.ProcessEnv
  signal: AbortSignal
}

function runScript(command: string, { cwd, env, signal }: Place): Promise<ScriptResult> {
  signal.throwIfAborted()
  return new Promise((settle, reject) => {
    const shell = spawn('/bin/sh', ['-c', command], { cwd, env, stdio: ['ignore', 'pipe', 'pipe'], detached: true })
    const texts = { stdout: '', stderr: '' }
    for (const name of ['stdout', 'stderr'] as const)
      shell[name].setEncoding('utf8').on('data', (text: string) => {
        texts[name] = (texts[name] + text).slice(-LONGEST)
      })
    // With all that it started: a command that is cut off must not go on unseen.
    const stop = () => {
      try {
        process.kill(-shell.pid!, 'SIGKILL')
      } catch {}
    }
    const limit = setTimeout(stop, TIME_LIMIT_MS)
    signal.addEventListener('abort', stop)
    process.on('exit', stop)
    const leave = () => {
      clearTimeout(limit)
      signal.removeEventListener('abort', stop)
      process.off('exit', stop)
    }
    shell.on('error', (error) => {
      leave()
      reject(error)
    })
    shell.on('exit', stop)
    shell.on('close', (code) => {
      leave()
      if (signal.aborted) return reject(signal.reason)
      const [output, errors] = [texts.stdout, texts.stderr].map((text) => stripVTControlCharacters(text).trimEnd())
      const ending = code === null ? 'It was ended before it had finished.' : `It ended with code ${code}.`
      settle({ code, output: output!, complaint: errors || ending })
    })
  })
}

/**
 * A path of a file that means the same to a shell within quotes and without them. Where its own has other signs, such as
 * blanks, that is the path of a copy, which stays for whatever the shell has opened it with.
 */
export function plainPathOf(path: string): string {
  if (!/[^\p{L}\p{M}\p{N}_@%+=:,./-]/u.test(path)) return path
  const copy = join(mkdtempSync('/tmp/vesk-post-'), basename(path))
  copyFileSync(path, copy)
  return copy
}
