import { execFile } from 'node:child_process'
import { DESK_STATE_FOLDER } from '../../../src/shared/agent-desk/desk-files.ts'
import { shortened } from '../../../src/shared/shortened.ts'

const TIME_LIMIT_MS = 60_000
const LONGEST_MESSAGE = 10_000
/** These belong to the process that runs, and mean nothing later. */
const PASSING = ['lock', 'heartbeat', 'engine.log', 'stop', 'tick-now'].map((name) =>
  [...DESK_STATE_FOLDER, name].join('/'),
)
const HALF_WRITTEN = /^\.swarm\/(.*\/)?\.[^/]*\.tmp$/s

/*
 * To git a file's name is a row of bytes, which may be no text. Here it is a string with a character for each of them.
 * Names reach git through its input: there may be more of them than a command line can hold.
 */
const textOf = (name: string) => Buffer.from(name, 'latin1').toString()

const gitIn =
  (dir: string) =>
  (words: string[], names: readonly string[] = []) =>
    new Promise<string>((settle, reject) => {
      const options = {
        cwd: dir,
        encoding: 'latin1' as const,
        timeout: TIME_LIMIT_MS,
        maxBuffer: Number.POSITIVE_INFINITY,
        env: { ...process.env, GIT_TERMINAL_PROMPT: '0' },
      }
      const { stdin } = execFile('git', words, options, (error, output, complaint) => {
        if (error) reject(new Error(textOf(complaint).trim().split('\n')[0] || error.message))
        else settle(output)
      })
      // When git ends before it has read them all, its exit tells why.
      stdin!.on('error', () => {})
      stdin!.end(names.map((name) => `${name}\0`).join(''), 'latin1')
    })
type Git = ReturnType<typeof gitIn>

const succeeds = (answer: Promise<unknown>) =>
  answer.then(
    () => true,
    () => false,
  )

/** The way from the top of the repository to the desk, or nothing where there is no repository. */
const wayToDesk = (git: Git) =>
  git(['rev-parse', '--show-prefix']).then(
    (line) => line.trimEnd(),
    () => undefined,
  )

interface Change {
  /** From the desk's folder on. */
  name: string
  isTracked: boolean
  isGone: boolean
}

const namesOf = (changes: Change[]) => changes.map(({ name }) => name)

async function changesIn(git: Git, way: string): Promise<Change[]> {
  const status = await git(['status', '--porcelain', '--no-renames', '--untracked-files=all', '-z', '--', '.'])
  return status.split('\0').flatMap((field) => {
    const name = field.slice(3 + way.length)
    return name ? [{ name, isTracked: !field.startsWith('??'), isGone: field[1] === 'D' }] : []
  })
}

/** The first commit of a repository that was made for a desk alone. */
const FIRST_OF_DESK = /^Tick \d+: /

/**
 * What the person has changed or not yet added in a repository of their own. It is theirs to commit, so it is looked up
 * before a tick changes anything. `isOwn` tells what the desk itself writes.
 */
export async function unfinishedWork(dir: string, isOwn: (path: string) => boolean): Promise<ReadonlySet<string>> {
  const git = gitIn(dir)
  const way = await wayToDesk(git)
  if (way === undefined) return new Set()
  const first = await git(['log', '--max-parents=0', '--format=%s']).catch(() => '')
  if (!way && FIRST_OF_DESK.test(first)) return new Set()
  // When this fails, so does the tick: it could not tell what to leave alone.
  const changes = await changesIn(git, way)
  return new Set(changes.flatMap(({ name }) => (isOwn(textOf(name)) ? [] : name)))
}

const foldersOf = (name: string) => ['.', ...[...name.matchAll(/\//g)].map(({ index }) => name.slice(0, index))]

/** Git compares each of these with each file. So a folder stands for all in it, unless it holds any of `others`. */
function fewPathspecs(names: readonly string[], others: readonly string[]): string[] {
  const shared = new Set(others.flatMap(foldersOf))
  const few = new Set(names.map((name) => foldersOf(name).find((folder) => !shared.has(folder)) ?? name))
  return [...few].map((name) => `:(literal)${name}`)
}

interface LeftOut {
  /** What `unfinishedWork` found. */
  unfinished: ReadonlySet<string>
  /** Paths of files with secrets. */
  secret: readonly string[]
}

/** Commits a desk's folder, and nothing else of the repository in which it lies. A folder in none gets one. */
export async function commitDesk(dir: string, message: string, { unfinished, secret }: LeftOut): Promise<void> {
  const git = gitIn(dir)
  // A letter with an accent can be written in two ways, and git may tell the other one.
  const without = new Set([...PASSING, ...secret.map((path) => path.normalize())])
  const isLeftOut = (name: string) =>
    unfinished.has(name) || HALF_WRITTEN.test(name) || without.has(textOf(name).normalize())

  try {
    const way = await wayToDesk(git)
    if (way === undefined) await git(['init', '--quiet'])
    const changes = await changesIn(git, way ?? '')
    const others = changes.filter(({ name }) => isLeftOut(name))
    const own = changes.filter(({ name }) => !isLeftOut(name))
    const named = (isGone: boolean) => namesOf(own.filter((change) => change.isGone === isGone))
    await git(['update-index', '--force-remove', '-z', '--stdin'], named(true))
    // What has vanished meanwhile, and a repository in the folder, are passed over.
    await git(['update-index', '--add', '--remove', '-z', '--stdin'], named(false))

    const staged = await git(['diff', '--cached', '--name-only', '--no-renames', '--relative', '-z'])
    const names = staged.split('\0').filter((name) => name && !isLeftOut(name))
    if (names.length === 0) {
      if (await succeeds(git(['check-ignore', '--quiet', '.']))) throw new Error('Git ignores it.')
      return
    }
    const isNamed = await succeeds(git(['config', 'user.email']))
    const author = isNamed ? [] : ['-c', 'user.name=Vesk desk', '-c', 'user.email=desk@localhost']
    const subject = ['--message', shortened(message, LONGEST_MESSAGE, '…')]
    await git(
      [...author, 'commit', '--quiet', '--only', ...subject, '--pathspec-from-file=-', '--pathspec-file-nul'],
      fewPathspecs(names, namesOf(others.filter(({ isTracked }) => isTracked))),
    )
  } catch (error) {
    throw new Error(`The folder was not committed: ${(error as Error).message}`)
  }
}
