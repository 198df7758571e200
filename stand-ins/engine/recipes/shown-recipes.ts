import { createHash } from 'node:crypto'
import type { SavedRecipe } from '../../../src/shared/protocol/recipes.ts'
import { map, string } from '../../../src/shared/protocol/schema.ts'
import { refused } from '../failures.ts'
import { isOfFolder } from '../world/recipes.ts'
import type { World } from '../world/world.ts'

type Filed = Pick<SavedRecipe, 'recipe' | 'file_path'>

/**
 * A schedule and a command read their recipe's file each time, and ask nobody. A project's files are also written by
 * others, so such a recipe counts only as it was when the person last scheduled it or gave it its command, with
 * their own edits since.
 */
const shownOf = (world: World) => world.part<Record<string, string>>('shown-recipes', () => ({}), map(string))

const fingerprint = ({ recipe }: Filed) => createHash('sha256').update(JSON.stringify(recipe)).digest('hex')

export function rememberShown(world: World, filed: Filed) {
  if (!isOfFolder(filed.file_path)) return
  shownOf(world).value[filed.file_path] = fingerprint(filed)
  shownOf(world).changed()
}

export const isShown = (world: World, filed: Filed) =>
  !isOfFolder(filed.file_path) || shownOf(world).value[filed.file_path] === fingerprint(filed)

export function checkShown(world: World, filed: Filed, what: 'schedule' | 'slash command') {
  if (!isShown(world, filed))
    throw refused(
      `The recipe in ${filed.file_path} has changed since you trusted it, so it did not run. To look at it and go on, save its ${what} again under Recipes.`,
    )
}
