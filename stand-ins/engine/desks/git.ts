import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { buffer } from 'node:stream/consumers'
import { finished } from 'node:stream/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { environment } from '../tools/shell.ts'

const TIME_LIMIT_MS = 600_000
const GRACE_MS = 5000
const LAST_WORDS_MS = 500
const LONGEST_WAIT_MS = 60_000
const LOOK_MS = 250

/* To git a file's name is a row of bytes, which may be no text. Here it is a string with a character for each of them. */
export const textOf = (name: string) => Buffer.from(name, 'latin1').toString()
/** The names in an answer that was asked for with `-z`. */
export const namesIn = (answer: string) => answer.split('\0').filter(Boolean)

/**
 * Runs git in a folder, for all or for some files of the repository. A signal also ends the hooks that it has started. It
 * fails with git's own first words.
 */
export const gitIn =
  (dir: string, signal?: AbortSignal) =>
  async (words: string[], names?: readonly string[]): Promise<string> => {
    if (names?.length === 0) return ''
    signal?.throwIfAborted()
    // There may be more names than a command line can hold.
    const some = names ? ['--pathspec-from-file=-', '--pathspec-file-nul'] : []
    // A copied repository can name a program there, which git would start to ask what has changed.
    const git = spawn('git', ['-c', 'core.fsmonitor=false', ...words, ...some], {
      cwd: dir,
      // Only what can be stopped starts hooks, which speak the person's language.
      env: { ...environment(), ...(!signal && { LC_ALL: 'C' }) },
      detached: true,
    })
    let limit: NodeJS.Timeout
    const end = (how: NodeJS.Signals) => {
      try {
        process.kill(-git.pid!, how)
      } catch {}
    }
    // As Ctrl+C does: git takes its locks away, and a hook puts back what it had moved aside.
    const stop = () => {
      end('SIGINT')
      limit = setTimeout(end, GRACE_MS, 'SIGKILL')
    }
    limit = setTimeout(stop, TIME_LIMIT_MS)
    signal?.addEventListener('abort', stop)
    try {
      let said = ''
      git.stderr.setEncoding('utf8').on('data', (text) => (said += text))
      // When git ends before it has read them all, its exit tells why.
      git.stdin.on('error', () => {})
      git.stdin.end(names?.map((name) => `:(top,literal)${name}\0`).join(''), 'latin1')
      // What a hook leaves in the background may go on, unless git was stopped.
      const [output, [code]] = await Promise.all([buffer(git.stdout), once(git, 'exit')])
      if (code === 0) return output.toString('latin1')
      // What a hook leaves in the background may hold this open for good.
      await Promise.race([finished(git.stderr).catch(() => {}), pause(LAST_WORDS_MS)])
      signal?.throwIfAborted()
      throw new Error(said.trim().split('\n')[0] || 'Git refused it and did not say why.')
    } finally {
      clearTimeout(limit)
      signal?.removeEventListener('abort', stop)
    }
  }

/** Whether git has refused something since another one is at work on what is staged. */
export const isBusy = (error: Error) => error.message.includes('index.lock')

/** Does something anew while git is busy, such as with a commit of the person's: for a minute, or until the signal. */
export async function whenFree<T>(run: () => Promise<T>, signal: AbortSignal): Promise<T> {
  const end = performance.now() + LONGEST_WAIT_MS
  for (;;)
    try {
      return await run()
    } catch (error) {
      if (!isBusy(error as Error) || signal.aborted || performance.now() > end) throw error
      await pause(LOOK_MS)
    }
}

export const succeeds = (answer: Promise<unknown>) =>
  answer.then(
    () => true,
    () => false,
  )
