import { existsSync, mkdtempSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { shortened } from '../../../src/shared/shortened.ts'
import { gitIn, isBusy, namesIn, succeeds, textOf, whenFree } from './git.ts'
import { type Held, HeldByGuard } from './shown-desk.ts'

const LONGEST_MESSAGE = 10_000
/** Git keeps these while the person is in the middle of something that a commit would end, or be lost with. */
const UNFINISHED = ['MERGE_HEAD', 'MERGE_MSG', 'SQUASH_MSG', 'rebase-merge', 'rebase-apply', 'BISECT_LOG']
const WITHOUT_HOOKS = ['-c', 'core.hooksPath=/dev/null']

/** Files by their ways from the top of a repository: what is committed, what of it is new, and what git is to forget. */
type Files = Record<'changed' | 'unknown' | 'leaving', string[]>

/** Where git keeps what it knows of a repository. */
export const gitHomeOf = async (dir: string) => textOf(await gitIn(dir)(['rev-parse', '--absolute-git-dir'])).trimEnd()

/** Why a desk has to wait there, if it has to: what it writes would stand in the way of a merge or a rebase. */
export function unfinishedIn(home: string): Held | undefined {
  const found = UNFINISHED.find((name) => existsSync(join(home, name)))
  if (!found) return undefined
  return new HeldByGuard(`A merge, a rebase or the like is not finished in this repository (${found}).`)
}

/**
 * Commits files as they are now, and nothing else. What the person has staged stays staged, and nothing else is, whether
 * git takes the commit or not.
 */
export async function commitFiles(dir: string, files: Files, message: string, signal: AbortSignal): Promise<void> {
  const { changed, unknown, leaving } = files
  const git = gitIn(dir)
  const home = await gitHomeOf(dir)
  const held = unfinishedIn(home)
  if (held) throw held
  const isNamed = await succeeds(git(['config', 'user.email']))
  const author = isNamed ? [] : ['-c', 'user.name=Vesk desk', '-c', 'user.email=desk@localhost']
  const words = ['commit', '--only', '--quiet', '--message', shortened(message, LONGEST_MESSAGE, '…')]
  const commit = (names: string[], ...settings: string[]) =>
    gitIn(dir, signal)([...author, ...settings, ...words], names)
  const newest = async () =>
    (await git(['rev-list', '--parents', '--max-count=1', 'HEAD']).catch(() => '')).trim().split(' ')

  const putMessageBack = keepMessage(join(home, 'COMMIT_EDITMSG'), message)
  const own = new Set(changed)
  try {
    await git(['add', '--intent-to-add'], unknown)
    const [before = ''] = await newest()
    const refusal = await commit(changed).then(
      () => null,
      (error) => error,
    )
    // Then the newest commit may be the other's.
    if (refusal && isBusy(refusal)) throw refusal
    const [made = '', parent = ''] = await newest()
    // Once another has followed, that is the person's.
    const isNewest = made !== before && parent === before
    const taken = isNewest
      ? namesIn(await git(['diff-tree', '--root', '--no-commit-id', '-r', '-z', '--name-only', made]))
      : []
    if (refusal && !taken.some((name) => own.has(name))) throw refusal
    if (taken.some((name) => !own.has(name))) {
      // A hook has added them.
      await git(['update-ref', ...(before ? ['HEAD', before] : ['-d', 'HEAD']), made])
      await commit(changed, ...WITHOUT_HOOKS)
    }
    if (leaving.length > 0) {
      // To git they are gone, since it is shown an empty folder. No hook could work there.
      const empty = mkdtempSync(join(tmpdir(), 'vesk-commit-'))
      await commit(leaving, ...WITHOUT_HOOKS, '--work-tree', empty).finally(() => rmdirSync(empty))
    }
  } finally {
    putMessageBack()
    // A hook may have changed what it committed.
    await whenFree(() => git(['reset', '--quiet'], changed), signal)
  }
}

/** Whoever has a commit open in an editor writes in this file, and so does git for every other commit. */
function keepMessage(path: string, message: string) {
  const before = existsSync(path) && readFileSync(path)
  const subject = message.trim().split('\n')[0]!.trim()
  return () => {
    // Unless the person has saved theirs meanwhile.
    if (!existsSync(path) || !readFileSync(path, 'utf8').includes(subject)) return
    if (before) writeFileSync(path, before)
    else rmSync(path)
  }
}
