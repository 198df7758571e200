import { readFileIfExists, saveAllFiles } from '../../engine/world/saved-file.ts'
import type { World } from '../../engine/world/world.ts'
import type { Home } from './home.ts'
import type { Share } from './share.ts'

/** The file that lists what was added to a practice world so far, and in which version. */
const RECORD_FILE = '.practice/furnished.json'
/**
 * Recorded as the version while content is being added. No real version is 0, so if this is interrupted, the practice
 * world counts as outdated, and nothing is added twice.
 */
const UNFINISHED_EDITION = 0

/**
 * Adds the sample content that a practice world doesn't have yet. `outdated` names the content that it has in a
 * different version.
 */
export async function furnishWorld(home: Home, world: World, shares: readonly Share[]) {
  const given: Record<string, number> = JSON.parse(readFileIfExists(home.path(RECORD_FILE)) ?? '{}')
  const note = (name: string, edition: number) => home.change(RECORD_FILE, (stored) => ({ ...stored, [name]: edition }))
  const outdated: string[] = []
  for (const { name, furnish, edition = 1 } of shares) {
    if (!furnish || given[name] === edition) continue
    if (name in given) outdated.push(name)
    else {
      note(name, UNFINISHED_EDITION)
      await furnish(home, world)
      saveAllFiles()
      note(name, edition)
    }
  }
  return { outdated, main: shares.findLast(({ main }) => main)?.main ?? 'main' }
}
