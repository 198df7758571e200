import { existsSync, readdirSync } from 'node:fs'
import { basename, dirname, isAbsolute, resolve } from 'node:path'
import type { StartedCommand } from '../../shared/channels.ts'
import { isInside } from '../folders/path-roots.ts'

/** Programs name others of their language without the ending, and some disks know a name in capitals too. */
const withoutEnding = (name: string) => name.replace(/(?<=[^.])\..*/, '').toLowerCase()

function namesIn(folder: string): Set<string> {
  try {
    return new Set(readdirSync(folder).map(withoutEnding))
  } catch {
    return new Set()
  }
}

/** An argument may be a command itself, or give a path to an option. */
const wordsIn = (argument: string) => [argument, ...argument.split(/[\s=:,;&|<>()"'`]+/)].filter(Boolean)

/**
 * Whether one of these commands, started in a folder, names a file there: seen from that folder, or by its whole path, a
 * word of it leads to something. A program that is given without a path is an installed one.
 */
export function namesFileIn(folder: string, commands: readonly StartedCommand[]): boolean {
  const known = new Map<string, Set<string>>()
  const isThere = (path: string) => {
    const beside = dirname(path)
    const names = known.get(beside) ?? namesIn(beside)
    known.set(beside, names)
    return names.has(withoutEnding(basename(path))) || existsSync(path)
  }
  return commands.some(({ cmd, args, cwd }) =>
    [cwd ? '.' : '', /[/\\]/.test(cmd) ? cmd : '', ...(args ?? [])].flatMap(wordsIn).some((word) => {
      const path = resolve(folder, cwd ?? '', word)
      const isFromHere = !isAbsolute(word) && !isAbsolute(cwd ?? '')
      return (isFromHere || isInside(path, folder)) && isThere(path)
    }),
  )
}
