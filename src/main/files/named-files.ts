import { statSync } from 'node:fs'
import { isAbsolute, resolve } from 'node:path'
import type { StartedCommand } from '../../shared/channels.ts'
import { isInside } from '../folders/path-roots.ts'

function isFile(path: string): boolean {
  try {
    return statSync(path).isFile()
  } catch {
    // It is not there, or no path at all.
    return false
  }
}

/** An argument may be a command itself, or give a path to an option. */
const wordsIn = (argument: string) => [argument, ...argument.split(/[\s=;&|()"'`]+/)]

/** Whether it starts the folder itself, or works in it. A runner's own word, as in "go run .", is not what it starts. */
function startsFolder({ args, cwd }: StartedCommand): boolean {
  const started = args?.find((word) => !/^(?:-|(?:run|exec|start)$)/.test(word)) ?? ''
  return (!!cwd && !isAbsolute(cwd)) || /^\.\.?(?:[/\\]|$)/.test(started)
}

/** Whether one of these commands, started in a folder, names a file there. A program without a path is an installed one. */
export const namesFileIn = (folder: string, commands: readonly StartedCommand[]): boolean =>
  commands.some((command) => {
    const { cmd, args, cwd } = command
    const words = [/[/\\]/.test(cmd) ? cmd : '', ...(args ?? [])].flatMap(wordsIn)
    const paths = words.map((word) => resolve(folder, cwd ?? '', word))
    const isOurs = (path: string, i: number) =>
      isInside(path, folder) || !(isAbsolute(words[i]!) || isAbsolute(cwd ?? ''))
    return startsFolder(command) || paths.some((path, i) => isOurs(path, i) && isFile(path))
  })
