import { execFile } from 'node:child_process'
import { existsSync, readFileSync, readlinkSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { FETCHES_NOTHING } from '../../../src/main/agent-desk/desk-reach.ts'
import type { Desk } from './desk.ts'
import type { Place } from './desk-changes.ts'
import { gitIn, textOf } from './git.ts'
import { type Held, HeldForNow } from './shown-desk.ts'

const run = promisify(execFile)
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
  // The person may not have seen yet what lies there.
  const git = gitIn(dir, { env: FETCHES_NOTHING })
  const found = isCommitted && (await git(['rev-parse', '--absolute-git-dir']).catch(() => ''))
  if (!found) return undefined
  const gitDir = textOf(found).trimEnd()
  const name = UNFINISHED.find((each) => existsSync(join(gitDir, each)))
  if (name) return new HeldForNow(`A merge, a rebase or the like is not finished in this repository (${name}).`)
  // As after "git stash pop".
  const inConflict = await git(['ls-files', '--unmerged', '--', ':/']).catch(() => '')
  if (inConflict) return new HeldForNow('Files are in conflict in this repository.')
  const lacking = 'No branch is checked out in this repository, so a commit would belong to none.'
  return lacksBranch(gitDir) ? new HeldForNow(lacking) : undefined
}

/** What ends in another commit, or puts files aside for a while. */
const AT_WORK =
  /^ *(\d+) .*\bgit (?:-.* )?(?:am|checkout|cherry-pick|commit|merge|pull|rebase|reset|revert|stash(?! (?:list|show)\b)|switch)(?: |$)/gm

const folderOf = async (pid: string): Promise<string | undefined> =>
  process.platform === 'linux'
    ? readlinkSync(`/proc/${pid}/cwd`)
    : /^n(.*)/m.exec((await run('lsof', ['-a', '-d', 'cwd', '-Fn', '-p', pid])).stdout)?.[1]

/**
 * Whether somebody is at git in a repository, or may be soon: for a better message, a pull, or what they have written in a
 * document of the desk's. That does not count where something of the desk's would have the pull refused.
 */
export async function isAtGit({ dir, top, gitDir, changes, isInTheWay }: Place, documents: string[]): Promise<boolean> {
  const isWithin = (ms: number, path: string) =>
    Date.now() - (statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0) < ms
  const written = changes.filter(({ name, made }) => made !== '?' && documents.includes(name))
  const isAtDesk = written.some(({ name, isStaged }) => isStaged || isWithin(MINUTE_MS, join(dir, name)))
  // Only the person's commits leave a message.
  const isRecent = isWithin(3 * CALM_MS, join(gitDir, 'COMMIT_EDITMSG')) || isWithin(CALM_MS, join(gitDir, 'logs/HEAD'))
  if (!isInTheWay && (isAtDesk || isRecent)) return true
  // Git runs as long as its hooks do, and the editor for its message.
  const listed = await run('ps', ['-axwwo', 'pid=,args='], { maxBuffer: 2 ** 26 }).catch(() => ({ stdout: '' }))
  const pids = [...listed.stdout.matchAll(AT_WORK)].map(([, pid]) => pid!)
  return (await Promise.all(pids.map((pid) => folderOf(pid).catch(() => undefined)))).includes(top)
}
