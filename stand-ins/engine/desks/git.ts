import { text } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { environment, runProgram } from '../tools/shell.ts'

const TIME_LIMIT = 600
const LOOK_MS = 250
const MOST_TRIES = 240
const STARTS_NOTHING = [
  // Hooks put aside what the person has not staged. The other would be a program of whoever has made the repository.
  ...['-c', 'core.hooksPath=/dev/null', '-c', 'core.fsmonitor=false'],
  // What looks like a repository without files may have come in a clone, with settings of a stranger.
  ...['-c', 'safe.bareRepository=explicit'],
]

/* To git a file's name is a row of bytes, which may be no text. Here it is a string with a character for each of them. */
export const textOf = (name: string) => Buffer.from(name, 'latin1').toString()
export const bytesOf = (text: string) => Buffer.from(text).toString('latin1')
/** The names in an answer that was asked for with `-z`. */
export const namesIn = (answer: string) => answer.split('\0').filter(Boolean)

/** Another one is at work in the repository, or with its files. */
export class Busy extends Error {}
const BUSY = /index\.lock|cannot lock ref|would be overwritten by merge|did not match any files/

/** Runs git, for all or for some files of the repository, or with an input in bytes. It fails with git's own first words. */
export type Git = (words: string[], names?: readonly string[], input?: string) => Promise<string>

/** Git in a folder, and maybe with another index than the person's, with more variables, or until a signal. */
export const gitIn =
  (
    dir: string,
    { index, signal, env }: { index?: string; signal?: AbortSignal; env?: Record<string, string> } = {},
  ): Git =>
  async (words, names, input = names?.map((name) => `:(top,literal)${name}\0`).join('')) => {
    if (names?.length === 0) return ''
    // There may be more names than a command line can hold.
    const some = names ? ['--pathspec-from-file=-', '--pathspec-file-nul'] : []
    const said: Promise<string>[] = []
    const { code } = await runProgram({
      words: ['git', ...STARTS_NOTHING, ...words, ...some],
      cwd: dir,
      env: { ...environment(), LC_ALL: 'C', ...env, ...(index && { GIT_INDEX_FILE: index }) },
      input: Buffer.from(input ?? '', 'latin1'),
      seconds: TIME_LIMIT,
      signal,
      hear: (...streams) => said.push(...streams.map((stream) => text(stream.setEncoding('latin1')))),
    })
    const [output = '', complaint = ''] = await Promise.all(said)
    if (code === 0) return output
    signal?.throwIfAborted()
    const reason = textOf(complaint).trim().split('\n')[0] || 'Git refused it and did not say why.'
    throw BUSY.test(reason) ? new Busy(reason) : new Error(reason)
  }

/** Does something anew while another one is at work there, for a minute or so, or until the signal. */
export async function whenFree<T>(run: () => Promise<T>, signal: AbortSignal): Promise<T> {
  for (let tries = 1; ; tries++)
    try {
      return await run()
    } catch (error) {
      if (!(error instanceof Busy) || tries === MOST_TRIES) throw error
      signal.throwIfAborted()
      await pause(LOOK_MS)
    }
}
