import { existsSync, readFileSync, statSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import type { Desk } from './desk.ts'
import { type Git, gitIn, textOf } from './git.ts'
import { type Held, HeldForNow } from './shown-desk.ts'

const CALM_MS = 10_000
const MINUTE_MS = 60_000
/** Git keeps these while the person is in the middle of something. */
const UNFINISHED = ['MERGE_HEAD', 'MERGE_MSG', 'SQUASH_MSG', 'rebase-merge', 'rebase-apply', 'BISECT_LOG']

/** Submodules and linked worktrees often have none. What git keeps of them has other names. */
export const lacksBranch = (gitDir: string) =>
  basename(gitDir) === '.git' && !readFileSync(join(gitDir, 'HEAD'), 'utf8').startsWith('ref:')

/** Why a desk has to wait, if it has to: what it writes would stand in the way of what the person does there. */
export async function standstillAt({ dir, isHere }: Desk, isCommitted = false): Promise<Held | undefined> {
  if (!isHere()) return new HeldForNow('There is no vevev.yaml here now.')
  const found = isCommitted && (await gitIn(dir)(['rev-parse', '--absolute-git-dir']).catch(() => ''))
  if (!found) return undefined
  const gitDir = textOf(found).trimEnd()
  const name = UNFINISHED.find((each) => existsSync(join(gitDir, each)))
  if (name) return new HeldForNow(`A merge, a rebase or the like is not finished in this repository (${name}).`)
  // As after "git stash pop".
  const inConflict = await gitIn(dir)(['ls-files', '--unmerged', '--', ':/']).catch(() => '')
  if (inConflict) return new HeldForNow('Files are in conflict in this repository.')
  const lacking = 'No branch is checked out in this repository, so a commit would belong to none.'
  return lacksBranch(gitDir) ? new HeldForNow(lacking) : undefined
}

export const stagedIn = (git: Git) =>
  git(['diff', '--cached', '--ita-visible-in-index', '--no-renames', '--name-only', '-z'])

/**
 * Whether the person is at git there, or was so until just now: often a better message, another commit or a pull follows.
 * Where something of the desk's would have that pull refused, it does not wait for what may follow. `written` are documents
 * of its own that they have changed, and may commit.
 */
export async function isAtGit(git: Git, gitDir: string, isInTheWay: boolean, written: string[] = []): Promise<boolean> {
  const find = (name: string) => statSync(resolve(gitDir, name), { throwIfNoEntry: false })
  const ageOf = (name: string) => Date.now() - (find(name)?.mtimeMs ?? 0)
  const calm = isInTheWay ? 0 : CALM_MS
  const moved = ageOf('logs/HEAD')
  return (
    moved < calm ||
    // Empty until all has been fetched.
    ageOf('FETCH_HEAD') < (find('FETCH_HEAD')?.size ? calm : MINUTE_MS) ||
    // Only the person's commits leave a message there.
    [...written, 'COMMIT_EDITMSG'].some((name) => !isInTheWay && ageOf(name) < MINUTE_MS) ||
    // It lies there before its commit is noted in the log.
    ageOf('COMMIT_EDITMSG') < Math.min(moved, 10 * MINUTE_MS) ||
    ageOf('index.lock') < 10 * MINUTE_MS ||
    // Hooks may be at work on what was staged. Other things lie there for long.
    (ageOf('index') < 2 * MINUTE_MS && (await stagedIn(git)) !== '')
  )
}
