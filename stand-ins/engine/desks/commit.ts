import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { DESK_STATE_FOLDER } from '../../../src/shared/agent-desk/desk-files.ts'

const run = promisify(execFile)
const TIME_LIMIT_MS = 60_000
/** These belong to the process that runs, and mean nothing later. */
const PASSING = ['lock', 'heartbeat', 'engine.log', 'stop', 'tick-now'].map((name) =>
  [...DESK_STATE_FOLDER, name].join('/'),
)

const gitIn =
  (dir: string) =>
  (...words: string[]) =>
    run('git', words, {
      cwd: dir,
      timeout: TIME_LIMIT_MS,
      maxBuffer: 64 * 2 ** 20,
      env: { ...process.env, GIT_TERMINAL_PROMPT: '0' },
    }).then(({ stdout }) => stdout)

/** The first commit of a repository that was made for a desk alone. */
const FIRST_OF_DESK = /^Tick \d+: /

/**
 * What the person has changed or not yet added in a repository of their own, by its path in the desk's folder. It is
 * theirs to commit, so it is looked up before a tick changes anything. `isOwn` tells what the desk itself writes.
 */
export async function unfinishedWork(dir: string, isOwn: (path: string) => boolean): Promise<string[]> {
  const git = gitIn(dir)
  const prefix = await git('rev-parse', '--show-prefix').then(
    (line) => line.trimEnd(),
    () => undefined,
  )
  // There is no repository yet.
  if (prefix === undefined) return []
  const first = await git('log', '--max-parents=0', '--format=%s').catch(() => '')
  if (!prefix && FIRST_OF_DESK.test(first)) return []
  // When this fails, so does the tick: it could not tell what to leave alone.
  const status = await git('status', '--porcelain', '--no-renames', '--untracked-files=all', '-z', '--', '.')
  return status.split('\0').flatMap((field) => {
    const path = field.slice(3 + prefix.length)
    return path && !isOwn(path) ? [path] : []
  })
}

/** Commits a desk's folder, and nothing else of the repository in which it lies. A folder in none gets one. */
export async function commitDesk(dir: string, message: string, without: readonly string[]): Promise<void> {
  const git = gitIn(dir)
  const succeeds = (...words: string[]) =>
    git(...words).then(
      () => true,
      () => false,
    )
  // What is half written is gone before git has looked at it.
  const paths = [
    '.',
    ':(exclude,glob).swarm/**/.*.tmp',
    ...[...PASSING, ...without].map((path) => `:(exclude,literal)${path}`),
  ]

  try {
    if (!(await succeeds('rev-parse', '--is-inside-work-tree'))) await git('init', '--quiet')
    await git('add', '--all', '--', ...paths)
    if (await succeeds('diff', '--cached', '--quiet', '--', ...paths)) return
    const isNamed = await succeeds('config', 'user.email')
    const author = isNamed ? [] : ['-c', 'user.name=Vesk desk', '-c', 'user.email=desk@localhost']
    await git(...author, 'commit', '--quiet', '--only', '--message', message, '--', ...paths)
  } catch (error) {
    const { stderr, message: reason } = error as Error & { stderr?: string }
    throw new Error(`The folder was not committed: ${stderr?.trim().split('\n')[0] || reason}`)
  }
}
