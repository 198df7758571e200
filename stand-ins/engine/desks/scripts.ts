import { copyFileSync, mkdtempSync, readFileSync } from 'node:fs'
import { basename, join, relative } from 'node:path'
import type { Readable } from 'node:stream'
import { stripVTControlCharacters } from 'node:util'
import { parse } from 'dotenv'
import { environmentFile, whereLeads } from '../../../src/main/agent-desk/desk-reach.ts'
import { isInside } from '../../../src/main/folders/path-roots.ts'
import type { VevevManifest } from '../../../src/shared/agent-desk/desk-records.ts'
import { environment, runProgram } from '../tools/shell.ts'

const TIME_LIMIT = 600
const LONGEST = 200_000

/** The paths in the desk's folder under which a file is reached: by its name, and where a link leads. */
export const pathsInside = (path: string, dir: string): string[] =>
  [...new Set([path, whereLeads(path, dir)])].filter((each) => isInside(each, dir)).map((each) => relative(dir, each))

/** The same for the file of the desk's variables, if it has one. */
export function environmentPathsInside(manifest: VevevManifest, dir: string): string[] {
  const path = environmentFile(manifest, dir)
  return path ? pathsInside(path, dir) : []
}

/** Runs the desk's own commands, in its folder and with its variables. */
export function scriptsOf(manifest: VevevManifest, dir: string) {
  const path = environmentFile(manifest, dir)
  let own: Record<string, string> = {}
  try {
    if (path) own = parse(readFileSync(path))
  } catch {
    throw new Error(`The script environment file ${path} cannot be read.`)
  }
  const env = { ...environment(), ...own }
  return async (command: string, signal: AbortSignal) => {
    const texts = ['', '']
    const hear = (...streams: Readable[]) => {
      for (const [i, stream] of streams.entries())
        stream.on('data', (text: string) => (texts[i] = (texts[i] + text).slice(-LONGEST)))
    }
    const words = ['/bin/sh', '-c', command] as const
    const { code } = await runProgram({ words, cwd: dir, env, seconds: TIME_LIMIT, signal, hear })
    signal.throwIfAborted()
    const [output = '', errors] = texts.map((text) => stripVTControlCharacters(text).trimEnd())
    // What went wrong, in the script's words if it has any.
    const ending = code === null ? 'It was ended before it had finished.' : `It ended with code ${code}.`
    return { code, output, complaint: errors || ending }
  }
}

export type Script = ReturnType<typeof scriptsOf>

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
