import { existsSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs'
import { basename, join } from 'node:path'
import { parse, stringify } from 'yaml'
import { decodedUri } from '../../../src/shared/decoded-uri.ts'
import { isRecord } from '../../../src/shared/is-record.ts'
import type { NewSessionMeta } from '../../../src/shared/protocol/acp.ts'
import { Recipe, type RecipeParameter, type SavedRecipe } from '../../../src/shared/protocol/recipes.ts'
import { validate } from '../../../src/shared/protocol/validate.ts'
import type { Connection } from '../connection.ts'
import { notFound, refused } from '../failures.ts'
import { freeName, nameOfTitle } from './names.ts'
import { readWhole, writeWhole } from './saved-file.ts'
import type { World } from './world.ts'

/** A recipe from YAML or JSON; recipe files may hold it in a member `recipe`. */
export function parseRecipe(text: string): Recipe {
  let given: unknown
  try {
    given = parse(text)
  } catch (error) {
    throw refused(`This is no readable recipe: ${(error as Error).message.split('\n', 1)[0]}`)
  }
  try {
    return validate(Recipe, isRecord(given) && isRecord(given.recipe) ? given.recipe : given, 'The recipe')
  } catch (error) {
    throw refused((error as Error).message)
  }
}

export const recipeText = (recipe: Recipe) => stringify(recipe, { lineWidth: 100 })

/** A recipe as the part of a link that carries it. */
export const encodeRecipe = (recipe: Recipe) => Buffer.from(JSON.stringify(recipe)).toString('base64url')
export function decodeRecipe(link: string): Recipe {
  const encoded = link.replace(/^.*[?&]config=/, '').trim()
  return parseRecipe(Buffer.from(decodedUri(encoded), 'base64url').toString())
}

interface Extras {
  slashCommands: Record<string, string>
}
const extrasOf = (world: World) => world.part<Extras>('recipes', () => ({ slashCommands: {} }))

const shared = (world: World) => join(world.configFolder, 'recipes')
const ofFolder = (cwd: string) => join(cwd, '.marlo/recipes')

/** The recipes of the library and of a working folder. */
export function listRecipes(world: World, cwd: string): SavedRecipe[] {
  return [shared(world), ...(cwd ? [ofFolder(cwd)] : [])].flatMap((folder) => {
    const files = existsSync(folder) ? readdirSync(folder) : []
    return files.flatMap((file) => (/\.(ya?ml|json)$/.test(file) ? (readRecipe(world, join(folder, file)) ?? []) : []))
  })
}

function readRecipe(world: World, path: string): SavedRecipe | undefined {
  try {
    const recipe = parseRecipe(readWhole(path)!)
    const id = idOf(world, path)
    return {
      id,
      recipe,
      file_path: path,
      last_modified: statSync(path).mtime.toISOString(),
      slash_command: extrasOf(world).value.slashCommands[id] ?? null,
    }
  } catch {
    return undefined
  }
}

/** Recipes of the library are known by their file's name, others by their path. */
const idOf = (world: World, path: string) =>
  path.startsWith(shared(world)) ? basename(path).replace(/\.\w+$/, '') : Buffer.from(path).toString('base64url')

export function findRecipe(world: World, id: string): SavedRecipe {
  const far = Buffer.from(id, 'base64url').toString()
  const found =
    listRecipes(world, '').find((saved) => saved.id === id) ??
    (/[/\\]\.marlo[/\\]recipes[/\\][^/\\]+$/.test(far) ? readRecipe(world, far) : undefined)
  if (!found) throw notFound('This recipe is no longer there.')
  return found
}

export function saveRecipe(world: World, recipe: Recipe, id?: string | null): string {
  if (id) {
    const { file_path } = findRecipe(world, id)
    writeWhole(file_path, recipeText(recipe))
    return file_path
  }
  const folder = shared(world)
  mkdirSync(folder, { recursive: true })
  const fileOf = (name: string) => join(folder, `${name}.yaml`)
  const path = fileOf(freeName(nameOfTitle(recipe.title, 'recipe'), (name) => existsSync(fileOf(name))))
  writeWhole(path, recipeText(recipe))
  return path
}

export function removeRecipe(world: World, id: string) {
  rmSync(findRecipe(world, id).file_path)
  setSlashCommand(world, id, null)
}

export function setSlashCommand(world: World, id: string, command: string | null | undefined) {
  const { slashCommands } = extrasOf(world).value
  const name = command?.trim().replace(/^\//, '')
  if (name && !/^[\p{L}\p{N}][\p{L}\p{N}_-]*$/u.test(name))
    throw refused('A slash command is one word of letters, digits, "-" and "_".')
  const owner = name && Object.entries(slashCommands).find(([other, taken]) => other !== id && taken === name)
  if (owner || name === 'compact') throw refused(`The command /${name} is taken.`)
  if (name) slashCommands[id] = name
  else delete slashCommands[id]
  extrasOf(world).changed()
}

/** The recipe with which a new chat begins, if any. */
export function chosenRecipe(world: World, { recipeId, recipeDeeplink }: Partial<NewSessionMeta>): Recipe | undefined {
  if (recipeId) return findRecipe(world, recipeId).recipe
  return recipeDeeplink ? decodeRecipe(recipeDeeplink) : undefined
}

/** The values that the person gives, or without one the preset ones. */
export async function fillParameters(sessionId: string, parameters: RecipeParameter[], person?: Connection) {
  const method = '_marlo/unstable/session/recipe/request-params'
  const answer = person && (await person.ask(method, { sessionId, parameters }))
  if (answer?.action === 'cancel') throw refused('The recipe was not started.', { reason: 'recipe_params_cancelled' })
  const given = ({ key, default: preset }: RecipeParameter) => answer?.values[key] ?? preset ?? ''
  const missing = parameters.find((parameter) => parameter.requirement === 'required' && !given(parameter))
  if (missing) throw refused(`The recipe needs a value for “${missing.key}”.`)
  return Object.fromEntries(parameters.map((parameter) => [parameter.key, given(parameter)]))
}
