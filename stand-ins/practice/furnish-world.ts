import { readWhole, saveAll } from '../engine/world/saved-file.ts'
import type { World } from '../engine/world/world.ts'
import type { Home } from './home.ts'
import type { Share } from './share.ts'

/** The edition of each share that a world has been given. */
const RECORD = '.practice/furnished.json'
/** No share has this edition, so a world whose furnishing broke off is outdated, and gets nothing twice. */
const BEGUN = 0

/** Gives a world the shares that it does not have yet. Those that it has in another edition are `outdated`. */
export async function furnishWorld(home: Home, world: World, shares: readonly Share[]) {
  const given: Record<string, number> = JSON.parse(readWhole(home.path(RECORD)) ?? '{}')
  const note = (name: string, edition: number) => home.change(RECORD, (stored) => ({ ...stored, [name]: edition }))
  const outdated: string[] = []
  for (const { name, furnish, edition = 1 } of shares) {
    if (!furnish || given[name] === edition) continue
    if (name in given) outdated.push(name)
    else {
      note(name, BEGUN)
      await furnish(home, world)
      saveAll()
      note(name, edition)
    }
  }
  return { outdated, main: shares.findLast(({ main }) => main)?.main ?? 'main' }
}
