import { realpathSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { UnseenDesk } from '../../shared/agent-desk/desk-reach.ts'
import type { VevevManifest } from '../../shared/agent-desk/desk-records.ts'
import { readTextFile } from '../files/guarded-read.ts'
import { readable } from './desk-programs.ts'
import { reachOf } from './desk-reach.ts'
import { changesIn, readVevevRegistry } from './desk-registry.ts'
import { readDocument, readVevevManifest } from './read-desk.ts'

/** Whether a folder lies in a repository to which others write. */
function isShared(folder: string): boolean {
  const git = statSync(join(folder, '.git'), { throwIfNoEntry: false })
  // A file leads to the repository of another folder.
  if (git) return git.isFile() || /^\s*\[remote\b/m.test(readTextFile(join(folder, '.git/config')) ?? '')
  return dirname(folder) !== folder && isShared(dirname(folder))
}

/** What the roster keeps of a desk that the person has seen as it stands there now. */
export const asSeen = (manifest: VevevManifest, dir: string) => ({
  shown: reachOf(manifest, dir).marks,
  isForeign: isShared(realpathSync(dir)),
})

/** What the person has to look at before a desk may run; nothing when it is as they last saw it. */
export async function readUnseenDesk(dir: string): Promise<UnseenDesk | null> {
  const manifest = await readVevevManifest(dir)
  // Without one nothing runs, and the engine says why.
  if (!manifest) return null
  const desk = readVevevRegistry().find((each) => each.dir === dir)
  if (!desk) throw new Error(`${dir} is not on the roster. Add it first.`)
  // It was there before Vesk kept this, and `takeOverOldDesks` is about to.
  if (desk.shown === undefined) return null
  const { marks, programs, variables } = reachOf(manifest, dir)
  const changes = changesIn(desk, marks)
  if (changes?.length === 0) return null
  return {
    manifest,
    charter: await readDocument(dir, manifest.charter ?? 'CHARTER.md'),
    variables,
    programs: Array.from(programs, ([path, program]) => ({ path, text: readable(program) })),
    changes,
    marks,
  }
}
