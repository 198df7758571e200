import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { readTextInside } from '../../../src/main/files/guarded-read.ts'
import { appendInside } from '../../../src/main/files/guarded-write.ts'
import { shortened } from '../../../src/shared/shortened.ts'
import type { Desk } from './desk.ts'
import { Busy, gitIn, inAMinute, namesIn, textOf, whenFree } from './git.ts'
import { type Held, HeldForNow } from './shown-desk.ts'

const LONGEST_MESSAGE = 10_000
const LOOK_MS = 500
const CALM_MS = 10_000
const LONGEST_FETCH_MS = 60_000
const LONGEST_WRITING_MS = 600_000
/** Git keeps these while the person is in the middle of something. */
const UNFINISHED = ['MERGE_HEAD', 'MERGE_MSG', 'SQUASH_MSG', 'rebase-merge', 'rebase-apply', 'BISECT_LOG']

/** Files by their ways from the top of a repository. */
interface Files {
  /** Committed as they are now. */
  changed: string[]
  /** At least for git. */
  gone: string[]
  /** With texts that are not there yet. */
  fresh?: ReadonlyMap<string, string>
}

const gitDirOf = async (dir: string) => textOf(await gitIn(dir)(['rev-parse', '--absolute-git-dir'])).trimEnd()

const NO_BRANCH = 'No branch is checked out in this repository, so a commit would belong to none.'
/** Submodules and linked worktrees often have none. What git keeps of them has other names. */
const lacksBranch = (gitDir: string) =>
  basename(gitDir) === '.git' && !readFileSync(join(gitDir, 'HEAD'), 'utf8').startsWith('ref:')

/** Why a desk has to wait, if it has to: what it writes would stand in the way of what the person does there. */
export async function standstillAt({ dir, isHere }: Desk, isCommitted = false): Promise<Held | undefined> {
  if (!isHere()) return new HeldForNow('There is no vevev.yaml here now.')
  const gitDir = isCommitted && (await gitDirOf(dir).catch(() => ''))
  if (!gitDir) return undefined
  const found = UNFINISHED.find((name) => existsSync(join(gitDir, name)))
  if (found) return new HeldForNow(`A merge, a rebase or the like is not finished in this repository (${found}).`)
  // As after "git stash pop".
  const inConflict = await gitIn(dir)(['ls-files', '--unmerged', '--', ':/']).catch(() => '')
  if (inConflict) return new HeldForNow('Files are in conflict in this repository.')
  return lacksBranch(gitDir) ? new HeldForNow(NO_BRANCH) : undefined
}

export const stagedIn = async (dir: string) =>
  namesIn(await gitIn(dir)(['diff', '--cached', '--name-only', '--no-relative', '-z']))

/** Has merges keep what each branch has added to some files. Git notes that beside the repository, not in it. */
export async function joinInMerges(dir: string, names: readonly string[]) {
  const [way = '', path = ''] = (await gitIn(dir)(['rev-parse', '--show-prefix', '--git-common-dir'])).split('\n')
  const gitDir = resolve(dir, textOf(path))
  const known = readTextInside(gitDir, join(gitDir, 'info/attributes')) ?? ''
  const lines = names.map((name) => `${JSON.stringify(`/${textOf(way)}${name}`)} merge=union\n`)
  const lacking = lines.filter((line) => !known.includes(line))
  if (lacking.length > 0) appendInside(gitDir, ['info', 'attributes'], `\n${lacking.join('')}`)
}

/** Whether the person is at git there, or was so until just now: often a pull, a better message or another commit follows. */
export async function isAtGit(dir: string): Promise<boolean> {
  const gitDir = await gitDirOf(dir)
  const find = (name: string) => statSync(join(gitDir, name), { throwIfNoEntry: false })
  const ageOf = (name: string) => Date.now() - (find(name)?.mtimeMs ?? 0)
  const committed = ageOf('logs/HEAD')
  return (
    committed < CALM_MS ||
    // Empty until all has been fetched.
    ageOf('FETCH_HEAD') < (find('FETCH_HEAD')?.size ? CALM_MS : LONGEST_FETCH_MS) ||
    // A message lies there before its commit is noted in the log.
    ageOf('COMMIT_EDITMSG') < Math.min(committed, LONGEST_WRITING_MS) ||
    ageOf('index.lock') < LONGEST_WRITING_MS
  )
}

/** Git refuses whoever commits or pulls when another commit comes in between. What only lies staged may do so for long. */
export async function letPersonWork(dir: string, signal: AbortSignal): Promise<void> {
  const end = inAMinute()
  while ((await isAtGit(dir)) || (performance.now() < end && (await stagedIn(dir)).length > 0))
    await pause(LOOK_MS, undefined, { signal })
}

/**
 * Commits files, and nothing else. The commit is made beside the person's index, which then takes these files over in one
 * step, as with a checkout. Git refuses that where they have staged one of them meanwhile.
 */
export async function commitFiles(dir: string, files: Files, message: string, signal: AbortSignal) {
  const { changed, gone, fresh = new Map() } = files
  // Some commands of git take no list of names in a folder below.
  const top = join(dir, (await gitIn(dir)(['rev-parse', '--show-cdup'])).trim())
  const git = gitIn(top)
  const ask = async (...words: string[]) => (await git(words).catch(() => '')).trim()
  const [last, email, isSigned] = await Promise.all([
    ask('rev-parse', 'HEAD^{tree}', 'HEAD'),
    ask('config', 'user.email'),
    ask('config', '--type=bool', 'commit.gpgsign'),
  ])
  const [before = '', parent = ''] = last ? last.split('\n') : [await ask('hash-object', '-t', 'tree', '/dev/null')]
  const author = email ? [] : ['-c', 'user.name=Vesk desk', '-c', 'user.email=desk@localhost']
  const about = [...(parent ? ['-p', parent] : []), ...(isSigned === 'true' ? ['--gpg-sign'] : [])]
  const words = shortened(message, LONGEST_MESSAGE, '…')

  const folder = mkdtempSync(join(tmpdir(), 'vesk-commit-'))
  const aside = gitIn(top, { index: join(folder, 'index'), signal })
  try {
    await aside(['read-tree', before])
    await aside(['rm', '--cached', '--force', '--quiet', '--ignore-unmatch'], gone)
    await aside(['add'], changed)
    for (const [path, text] of fresh) {
      writeFileSync(join(folder, 'text'), text)
      const hash = (await aside(['hash-object', '-w', `--path=${textOf(path)}`, join(folder, 'text')])).trim()
      await aside(['update-index', '--add', '--cacheinfo', `100644,${hash},${textOf(path)}`])
    }
    const tree = (await aside(['write-tree'])).trim()
    if (tree === before) return
    const made = (await aside([...author, 'commit-tree', ...about, '-m', words, tree])).trim()
    if ((await isAtGit(dir)) || lacksBranch(await gitDirOf(dir))) throw new Busy('Another git is at work there.')
    await git(['read-tree', '-i', '-m', before, tree])
    await git(['update-ref', '-m', `commit: ${words}`, 'HEAD', made, parent]).catch(async (error) => {
      await whenFree(() => git(['reset', '--quiet'], [...changed, ...gone, ...fresh.keys()]), signal)
      throw error
    })
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
