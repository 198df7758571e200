import { execFile } from 'node:child_process'
import { environment } from '../tools/shell.ts'

const TIME_LIMIT_MS = 60_000

/*
 * To git a file's name is a row of bytes, which may be no text. Here it is a string with a character for each of them.
 * Names reach git through its input: there may be more of them than a command line can hold.
 */
export const textOf = (name: string) => Buffer.from(name, 'latin1').toString()

/** Lines for git's input, or the work that finds them out while git waits. It learns nothing when that fails. */
type Input = readonly string[] | (() => Promise<readonly string[]>)

/** Runs git in a folder. It fails with git's own first words. */
export const gitIn =
  (dir: string, variables: NodeJS.ProcessEnv = {}) =>
  (words: string[], input: Input = []) =>
    new Promise<string>((settle, reject) => {
      const isFound = typeof input === 'function'
      const options = {
        cwd: dir,
        encoding: 'latin1' as const,
        // The work has time limits of its own.
        timeout: isFound ? 0 : TIME_LIMIT_MS,
        maxBuffer: Number.POSITIVE_INFINITY,
        env: { ...environment(), ...variables },
      }
      let failure: unknown
      // A copied repository can name a program there, which git would start to ask what has changed.
      const { stdin } = execFile(
        'git',
        ['-c', 'core.fsmonitor=false', ...words],
        options,
        (error, output, complaint) => {
          const said = textOf(complaint).trim().split('\n')[0]
          if (failure) reject(failure)
          else if (error) reject(new Error(said || 'Git refused it and did not say why.'))
          else settle(output)
        },
      )
      // When git ends before it has read them all, its exit tells why.
      stdin!.on('error', () => {})
      const give = (lines: readonly string[]) => stdin!.end(lines.map((line) => `${line}\0`).join(''), 'latin1')
      if (!isFound) return give(input)
      input().then(give, (error) => {
        failure = error
        give([])
      })
    })
export type Git = ReturnType<typeof gitIn>

export const succeeds = (answer: Promise<unknown>) =>
  answer.then(
    () => true,
    () => false,
  )
