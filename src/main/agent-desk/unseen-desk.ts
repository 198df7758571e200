import type { UnseenDesk } from '../../shared/agent-desk/desk-reach.ts'
import { reachOf } from './desk-reach.ts'
import { changesIn, readVevevRegistry } from './desk-registry.ts'
import { readDocument, readVevevManifest } from './read-desk.ts'

/** An address can hold a password. What is held to its fingerprint stays whole. */
const withoutPassword = (line: string) => line.replace(/(:\/\/[^/\s:@]*:)[^/\s@]+@/g, '$1•••@')

/** What the person has to look at before a desk may run; nothing when it is as they last saw it. */
export async function readUnseenDesk(dir: string): Promise<UnseenDesk | null> {
  const manifest = await readVevevManifest(dir)
  // Without one nothing runs, and the engine says why.
  if (!manifest) return null
  const desk = readVevevRegistry().find((each) => each.dir === dir)
  if (!desk) throw new Error(`${dir} is not on the roster. Add it first.`)
  // It was there before Vesk kept this, and `takeOverOldDesks` is about to.
  if (desk.shown === undefined) return null
  const { marks, files, links, variables } = reachOf(manifest, dir)
  const changes = changesIn(desk.shown, marks, desk.shownBy)
  if (changes?.length === 0) return null
  const charter = await readDocument(dir, manifest.charter ?? 'CHARTER.md')
  return { manifest, charter, files, links, variables: variables().map(withoutPassword), changes, marks }
}
