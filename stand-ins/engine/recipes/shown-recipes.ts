import { createHash } from 'node:crypto'
import type { Recipe, SavedRecipe, SubRecipeText } from '../../../src/shared/protocol/recipes.ts'
import { list, map, string } from '../../../src/shared/protocol/schema.ts'
import { refused } from '../failures.ts'
import { findRecipe, isOfFolder, isOfLibrary, readRecipe } from '../world/recipes.ts'
import type { World } from '../world/world.ts'
import { callsFile, readSubRecipes, subRecipeFile } from './sub-recipe-files.ts'

type Filed = Pick<SavedRecipe, 'recipe' | 'file_path'>

/**
 * A schedule and a command read their recipe's file each time, and ask nobody. A project's files are also written by
 * others, so such a recipe counts only as it was when the person last scheduled it or gave it its command, with
 * their own edits since.
 */
const shownOf = (world: World) => world.part<Record<string, string>>('shown-recipes', () => ({}), map(string))

/**
 * The same for the sub-recipes, by their recipe's file. Also a recipe of the person's own may call one of a project: only
 * what lies in the library is written by nobody else.
 */
const shownSubRecipesOf = (world: World) =>
  world.part<Record<string, string[]>>('shown-sub-recipes', () => ({}), map(list(string)))

const fingerprint = (recipe: Recipe) => createHash('sha256').update(JSON.stringify(recipe)).digest('hex')

/** What the sub-recipes say now, and which of that others may have written. */
function readForRun(world: World, { recipe, file_path: recipeFile }: Filed) {
  const place = { recipeFile, cwd: '' }
  const texts = readSubRecipes(recipe, place)
  const foreign = texts.flatMap((text, index) => {
    const file = subRecipeFile(place, recipe.sub_recipes![index]!)
    return typeof text === 'string' || isOfLibrary(world, file) ? [] : { file, mark: fingerprint(text) }
  })
  return { texts, foreign }
}

function rememberSubRecipes(world: World, filed: Filed, { foreign } = readForRun(world, filed)) {
  const shown = shownSubRecipesOf(world)
  shown.value[filed.file_path] = foreign.map(({ mark }) => mark)
  shown.changed()
}

/** The first that is not as the person was shown it. */
function unseenSubRecipe(world: World, { file_path }: Filed, { foreign }: ReturnType<typeof readForRun>) {
  const shown = shownSubRecipesOf(world).value[file_path]!
  return foreign.find(({ mark }) => !shown.includes(mark))
}

/** The recipe itself, which says nothing of its sub-recipes. */
function rememberRecipe(world: World, { recipe, file_path }: Filed) {
  if (!isOfFolder(file_path)) return
  shownOf(world).value[file_path] = fingerprint(recipe)
  shownOf(world).changed()
}

export function rememberShown(world: World, filed: Filed) {
  rememberRecipe(world, filed)
  rememberSubRecipes(world, filed)
}

export const isShown = (world: World, { recipe, file_path }: Filed) =>
  !isOfFolder(file_path) || shownOf(world).value[file_path] === fingerprint(recipe)

/**
 * Writes the person's own edit of a saved recipe. Where they had seen what stood there, they have also seen what they
 * wrote. So it is with the sub-recipes that it calls by now, and with itself as a sub-recipe of others.
 */
export function editShown(world: World, id: string, write: () => string): string {
  const edited = findRecipe(world, id)
  const concerned = Object.keys(shownSubRecipesOf(world).value)
    .flatMap((file) => readRecipe(world, file) ?? [])
    .filter((saved) => saved.file_path === edited.file_path || callsFile(saved, edited.file_path))
    .filter((saved) => !unseenSubRecipe(world, saved, readForRun(world, saved)))
  const path = write()
  if (isShown(world, edited)) rememberRecipe(world, findRecipe(world, id))
  for (const saved of concerned.flatMap(({ file_path }) => readRecipe(world, file_path) ?? []))
    rememberSubRecipes(world, saved)
  return path
}

/** Not of schedules and commands that are older than this record. What is first found of these counts as shown. */
export const knowsSubRecipes = (world: World, file: string) => Object.hasOwn(shownSubRecipesOf(world).value, file)

/** Refuses what the person has not seen, and gives what the sub-recipes say: they are not read again for the run. */
export function checkShown(world: World, filed: Filed, what: 'schedule' | 'slash command'): SubRecipeText[] {
  const goOn = `so it did not run. To look at it and go on, save its ${what} again under Recipes.`
  if (!isShown(world, filed))
    throw refused(`The recipe in ${filed.file_path} has changed since you trusted it, ${goOn}`)
  const read = readForRun(world, filed)
  if (!knowsSubRecipes(world, filed.file_path)) rememberSubRecipes(world, filed, read)
  const unseen = unseenSubRecipe(world, filed, read)
  if (unseen)
    throw refused(
      `The recipe “${filed.recipe.title}” calls the one in ${unseen.file}, which has changed since you trusted it, ${goOn}`,
    )
  return read.texts
}
