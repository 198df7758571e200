import { copyFileSync, existsSync, mkdtempSync, rmSync, statSync, utimesSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { shortened } from '../../../src/shared/shortened.ts'
import { gitIn, succeeds, textOf } from './git.ts'

const LONGEST_MESSAGE = 10_000
/** Git keeps these while the person is in the middle of something that a commit would end, or be lost with. */
const UNFINISHED = ['MERGE_HEAD', 'MERGE_MSG', 'SQUASH_MSG', 'rebase-merge', 'rebase-apply', 'BISECT_LOG']
const [LOCK_LOOKS, LOCK_LOOK_MS] = [500, 10]

/** Files of a repository, from its top on. */
export interface Files {
  changed: readonly string[]
  gone: readonly string[]
}

/**
 * Commits files as they are now, and nothing else. What the person has staged stays staged, and nothing else is, whether
 * git takes the commit or not: it is made with an index of its own, and theirs learns of these files alone.
 */
export async function commitFiles(dir: string, files: Files, message: string): Promise<void> {
  const places = await gitIn(dir)(['rev-parse', '--show-toplevel', '--absolute-git-dir'])
  const [top = '', home = ''] = textOf(places).split('\n')
  if (UNFINISHED.some((name) => existsSync(join(home, name))))
    throw new Error('A merge, a rebase or the like is not finished in this repository.')
  const lock = join(home, 'index.lock')
  await untilLock(lock, false)

  const scratch = mkdtempSync(join(tmpdir(), 'vesk-commit-'))
  const index = join(scratch, 'index')
  const [git, aside] = [gitIn(top), gitIn(top, { GIT_INDEX_FILE: index })]
  const head = () =>
    git(['rev-parse', '--verify', '--quiet', 'HEAD']).then(
      (line) => line.trim(),
      () => '',
    )
  const isNamed = await succeeds(git(['config', 'user.email']))
  const author = isNamed ? [] : ['-c', 'user.name=Vesk desk', '-c', 'user.email=desk@localhost']
  let [before, made] = ['', '']
  const commit = async (...words: string[]) => {
    await aside([...author, 'commit', '--quiet', ...words])
    made = await head()
  }
  try {
    // Git locks the person's index at once, and reads what to change there at the end. So it is free again in any case.
    await git(['update-index', '-z', '--index-info'], async () => {
      await untilLock(lock, true)
      before = await head()
      copyIndex(join(home, 'index'), index)
      await aside(['read-tree', ...(before ? ['--reset', before] : ['--empty'])])
      await aside(['update-index', '--force-remove', '-z', '--stdin'], files.gone)
      await aside(['update-index', '--add', '--remove', '-z', '--stdin'], files.changed)
      if (await succeeds(aside(['diff', '--cached', '--quiet']))) return []
      await commit('--message', shortened(message, LONGEST_MESSAGE, '…'))

      const named = new Set([...files.changed, ...files.gone])
      const entries = entriesIn(
        await git(['diff-tree', '--root', '--no-commit-id', '-r', '-z', '--no-renames', 'HEAD']),
      )
      const others = entries.filter(({ name }) => !named.has(name))
      if (others.length > 0) {
        // A hook has added them.
        await aside(
          ['update-index', '-z', '--index-info'],
          others.map(({ earlier }) => earlier),
        )
        await commit('--amend', '--no-edit', '--no-verify')
      }
      return entries.flatMap(({ name, now }) => (named.has(name) ? [now] : []))
    })
  } catch (error) {
    // To an index that does not know of it, it would be the person who takes these files back.
    if (made) await git(['update-ref', ...(before ? ['HEAD', before] : ['-d', 'HEAD']), made])
    throw error
  } finally {
    rmSync(scratch, { recursive: true, force: true })
  }
}

async function untilLock(lock: string, isThere: boolean) {
  for (let looks = 0; existsSync(lock) !== isThere; looks++) {
    if (looks === LOCK_LOOKS) throw new Error('Another git program keeps the index of this repository to itself.')
    await pause(LOCK_LOOK_MS)
  }
}

/** Git looks into a file that is as new as the index, since it may have changed after it. So a copy must be no newer. */
function copyIndex(from: string, to: string) {
  const known = statSync(from, { throwIfNoEntry: false })
  if (!known) return
  copyFileSync(from, to)
  const seconds = Math.floor(known.mtimeMs / 1000)
  utimesSync(to, seconds, seconds)
}

/** What a commit changed, as lines by which an index takes each file as it was, or as it is now. */
function entriesIn(difference: string) {
  const fields = difference.split('\0')
  return fields.flatMap((field, i) => {
    const [, mode, newMode, hash, newHash] = /^:(\d+) (\d+) (\w+) (\w+) \w$/.exec(i % 2 ? '' : field) ?? []
    const name = fields[i + 1]
    return mode && name ? [{ name, earlier: `${mode} ${hash}\t${name}`, now: `${newMode} ${newHash}\t${name}` }] : []
  })
}
