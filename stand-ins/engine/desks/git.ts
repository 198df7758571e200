import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { buffer } from 'node:stream/consumers'
import { setTimeout as pause } from 'node:timers/promises'
import { environment } from '../tools/shell.ts'

const TIME_LIMIT_MS = 600_000
const GRACE_MS = 5000
const LOOK_MS = 250
/** Hooks put aside what the person has not staged. The other would be a program of whoever has made the repository. */
const STARTS_NOTHING = ['-c', 'core.hooksPath=/dev/null', '-c', 'core.fsmonitor=false']

/* To git a file's name is a row of bytes, which may be no text. Here it is a string with a character for each of them. */
export const textOf = (name: string) => Buffer.from(name, 'latin1').toString()
export const bytesOf = (text: string) => Buffer.from(text).toString('latin1')
/** The names in an answer that was asked for with `-z`. */
export const namesIn = (answer: string) => answer.split('\0').filter(Boolean)

/** Another one is at work in the repository, or with its files. */
export class Busy extends Error {}
const BUSY = /index\.lock|cannot lock ref|would be overwritten by merge|did not match any files/

/**
 * Runs git in a folder, for all or for some files of the repository. It fails with git's own first words. What may take
 * long, such as signing, is done aside: with an index of its own, and until a signal.
 */
export const gitIn =
  (dir: string, aside?: { index: string; signal: AbortSignal }) =>
  async (words: string[], names?: readonly string[]): Promise<string> => {
    if (names?.length === 0) return ''
    aside?.signal.throwIfAborted()
    // There may be more names than a command line can hold.
    const some = names ? ['--pathspec-from-file=-', '--pathspec-file-nul'] : []
    const git = spawn('git', [...STARTS_NOTHING, ...words, ...some], {
      cwd: dir,
      env: { ...environment(), LC_ALL: 'C', ...(aside && { GIT_INDEX_FILE: aside.index }) },
      detached: true,
    })
    let limit: NodeJS.Timeout
    const end = (how: NodeJS.Signals) => {
      try {
        process.kill(-git.pid!, how)
      } catch {}
    }
    // As Ctrl+C does: git takes its locks away.
    const stop = () => {
      end('SIGINT')
      limit = setTimeout(end, GRACE_MS, 'SIGKILL')
    }
    limit = setTimeout(stop, TIME_LIMIT_MS)
    aside?.signal.addEventListener('abort', stop)
    try {
      // When git ends before it has read them all, its exit tells why.
      git.stdin.on('error', () => {})
      git.stdin.end(names?.map((name) => `:(top,literal)${name}\0`).join(''), 'latin1')
      const [output, complaint, [code]] = await Promise.all([buffer(git.stdout), buffer(git.stderr), once(git, 'exit')])
      if (code === 0) return output.toString('latin1')
      aside?.signal.throwIfAborted()
      const reason = complaint.toString().trim().split('\n')[0] || 'Git refused it and did not say why.'
      throw BUSY.test(reason) ? new Busy(reason) : new Error(reason)
    } finally {
      clearTimeout(limit)
      aside?.signal.removeEventListener('abort', stop)
    }
  }

export const inAMinute = () => performance.now() + 60_000

/** Does something anew while another one is at work there: for a minute, or until the signal. */
export async function whenFree<T>(run: () => Promise<T>, signal: AbortSignal): Promise<T> {
  let end: number | undefined
  for (;;)
    try {
      return await run()
    } catch (error) {
      end ??= inAMinute()
      if (!(error instanceof Busy) || performance.now() > end) throw error
      signal.throwIfAborted()
      await pause(LOOK_MS)
    }
}
