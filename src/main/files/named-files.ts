import { existsSync, readdirSync, statSync } from 'node:fs'
import { basename, dirname, isAbsolute, resolve } from 'node:path'
import type { StartedCommand } from '../../shared/channels.ts'
import { isInside } from '../folders/path-roots.ts'

/** Programs name others of their language without the ending, and some disks know a name in capitals too. */
const withoutEnding = (name: string) => name.replace(/(?<=[^.])\..*/, '').toLowerCase()

function filesIn(folder: string): string[] {
  try {
    const entries = readdirSync(folder, { withFileTypes: true })
    return entries.filter((entry) => !entry.isDirectory()).map(({ name }) => withoutEnding(name))
  } catch {
    return []
  }
}

/** An argument may be a command itself, or give a path to an option. */
const wordsIn = (argument: string) => [argument, ...argument.split(/[\s=:,;&|<>()"'`]+/)].filter(Boolean)

/**
 * Whether one of these commands, started in a folder, names a file there: seen from that folder, or by its whole path, a
 * word of it leads to one. What it starts first may be a folder, as in "node .", and any later folder is one to work in. A
 * program that is given without a path is an installed one.
 */
export function namesFileIn(folder: string, commands: readonly StartedCommand[]): boolean {
  const leadsThere = (from: string | null | undefined, word: string, isThere: (path: string) => boolean) => {
    const path = resolve(folder, from ?? '', word)
    const isFromHere = !isAbsolute(word) && !isAbsolute(from ?? '')
    return (isFromHere || isInside(path, folder)) && isThere(path)
  }
  const isFile = (path: string) =>
    !statSync(path, { throwIfNoEntry: false })?.isDirectory() &&
    filesIn(dirname(path)).includes(withoutEnding(basename(path)))
  return commands.some(({ cmd, args, cwd }) => {
    const started = [cwd ? '.' : '', /[/\\]/.test(cmd) ? cmd : '', args?.find((word) => !word.startsWith('-')) ?? '']
    return (
      started.some((word) => word && leadsThere(cwd, word, existsSync)) ||
      (args ?? []).flatMap(wordsIn).some((word) => leadsThere(cwd, word, isFile))
    )
  })
}
