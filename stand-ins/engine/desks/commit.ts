import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { shortened } from '../../../src/shared/shortened.ts'
import type { Desk } from './desk.ts'
import { Busy, gitIn, namesIn, textOf, whenFree } from './git.ts'
import { type Held, HeldForNow } from './shown-desk.ts'

const LONGEST_MESSAGE = 10_000
/** Git keeps these while the person is in the middle of something. */
const UNFINISHED = ['MERGE_HEAD', 'MERGE_MSG', 'SQUASH_MSG', 'rebase-merge', 'rebase-apply', 'BISECT_LOG']

/** Files by their ways from the top of a repository: what is committed as it is now, and what is gone, at least for git. */
type Files = Record<'changed' | 'gone', string[]>

/** Why a desk has to wait, if it has to: what it writes would stand in the way of what the person does there. */
export async function standstillAt({ dir, isHere }: Desk, isCommitted = false): Promise<Held | undefined> {
  if (!isHere()) return new HeldForNow('There is no vevev.yaml here now.')
  const ask = () => gitIn(dir)(['rev-parse', '--absolute-git-dir']).catch(() => '')
  const gitDir = isCommitted && textOf(await ask()).trimEnd()
  if (!gitDir) return undefined
  const found = UNFINISHED.find((name) => existsSync(join(gitDir, name)))
  if (found) return new HeldForNow(`A merge, a rebase or the like is not finished in this repository (${found}).`)
  // Submodules and linked worktrees often have no branch. What git keeps of them has other names.
  if (basename(gitDir) !== '.git' || readFileSync(join(gitDir, 'HEAD'), 'utf8').startsWith('ref:')) return undefined
  return new HeldForNow('No branch is checked out in this repository, so a commit would belong to none.')
}

export const stagedIn = async (dir: string) =>
  namesIn(await gitIn(dir)(['diff', '--cached', '--name-only', '--no-relative', '-z']))

/** Whoever has staged something may be about to commit, and git refuses that when another commit comes in between. */
export async function letPersonCommit(dir: string, signal: AbortSignal, patientUntil: number): Promise<void> {
  const look = async () => {
    if ((await stagedIn(dir)).length > 0) throw new Busy()
  }
  await whenFree(look, signal, patientUntil).catch(() => {})
}

/**
 * Commits files as they are now, and nothing else. The commit is made beside the person's index, which then takes these
 * files over in one step, as with a checkout. Git refuses that where they have staged one of them meanwhile.
 */
export async function commitFiles(dir: string, files: Files, message: string, signal: AbortSignal, patientUntil = 0) {
  const { changed, gone } = files
  const git = gitIn(dir)
  const ask = async (...words: string[]) => (await git(words).catch(() => '')).trim()
  const [last, email, isSigned] = await Promise.all([
    ask('rev-parse', 'HEAD^{tree}', 'HEAD'),
    ask('config', 'user.email'),
    ask('config', '--type=bool', 'commit.gpgsign'),
  ])
  const [before = '', parent = ''] = last ? last.split('\n') : [await ask('hash-object', '-t', 'tree', '/dev/null')]
  const author = email ? [] : ['-c', 'user.name=Vesk desk', '-c', 'user.email=desk@localhost']
  const about = [...(parent ? ['-p', parent] : []), ...(isSigned === 'true' ? ['--gpg-sign'] : [])]
  const text = shortened(message, LONGEST_MESSAGE, '…')

  const folder = mkdtempSync(join(tmpdir(), 'vesk-commit-'))
  const aside = gitIn(dir, { index: join(folder, 'index'), signal })
  try {
    await aside(['read-tree', before])
    await aside(['rm', '--cached', '--force', '--quiet'], gone)
    await aside(['add'], changed)
    const tree = (await aside(['write-tree'])).trim()
    if (tree === before) return
    const made = (await aside([...author, 'commit-tree', ...about, '-m', text, tree])).trim()
    await letPersonCommit(dir, signal, patientUntil)
    await git(['read-tree', '-i', '-m', before, tree])
    await git(['update-ref', '-m', `commit: ${text}`, 'HEAD', made, parent]).catch(async (error) => {
      await whenFree(() => git(['reset', '--quiet'], [...changed, ...gone]), signal)
      throw error
    })
    // Programs that ask git without this would take them for changed.
    await ask('update-index', '-q', '--refresh')
    await ask('gc', '--auto', '--quiet')
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}
