import type { SavedRecipe } from '../../../src/shared/protocol/recipes.ts'
import { refused } from '../failures.ts'
import type { Turn } from '../turns/turn.ts'
import { commandsOf, savedRecipe } from '../world/recipes.ts'
import { listSources } from '../world/sources.ts'
import type { World } from '../world/world.ts'
import { withoutHiddenCharacters } from './hidden-characters.ts'
import { askForValues } from './parameters.ts'
import { recipeInstructions, recipePrompt } from './recipe-texts.ts'
import { checkShown } from './shown-recipes.ts'

const BUILT_IN = ['compact', 'clear']

const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()

/** The recipes that have a command, wherever they are saved. One whose file is gone has none any more. */
export const recipesWithCommand = (world: World): SavedRecipe[] =>
  Object.keys(commandsOf(world).value.slashCommands).flatMap((id) => savedRecipe(world, id) ?? [])

const recipeOfCommand = (world: World, name: string) =>
  recipesWithCommand(world).find(({ slash_command }) => isSame(slash_command!, name))

/** What else answers to this name, in words. */
function ownerOf(world: World, name: string, id: string): string | undefined {
  if (BUILT_IN.some((known) => isSame(known, name))) return 'a built-in command'
  const other = recipeOfCommand(world, name)
  if (other) return other.id === id ? undefined : `the recipe “${other.recipe.title}”`
  const skills = [...listSources(world, 'skill'), ...listSources(world, 'builtinSkill')]
  return skills.some((skill) => isSame(skill.name, name)) ? 'a skill' : undefined
}

export function setSlashCommand(world: World, id: string, command: string | null | undefined) {
  const name = command?.trim().replace(/^\//, '')
  if (name && !/^[\p{L}\p{N}][\p{L}\p{M}\p{N}_-]*$/u.test(name))
    throw refused('A slash command is one word of letters, digits, "-" and "_".')
  const owner = name && ownerOf(world, name, id)
  if (owner) throw refused(`The command /${name} is taken by ${owner}. Choose another name.`)
  const commands = commandsOf(world)
  if (name) commands.value.slashCommands[id] = name
  else delete commands.value.slashCommands[id]
  commands.changed()
}

/** Where a prompt begins with the command of a recipe, the model is given that recipe's words with it. */
export async function expandSlashCommand(world: World, turn: Turn, canAsk: boolean) {
  const [, name] = /^\/(\S+)/.exec(turn.text) ?? []
  const saved = name && recipeOfCommand(world, name)
  if (!saved) return
  checkShown(world, saved, 'slash command')
  const recipe = withoutHiddenCharacters(saved.recipe)
  const recipeValues = await askForValues(turn.session.facts.id, recipe, canAsk ? turn.asker : undefined, turn.signal)
  if (!recipeValues) return turn.cancel()
  const head = `The command /${name} stands for the recipe “${recipe.title}”. Carry it out now.`
  const texts = [head, recipeInstructions({ recipe, recipeValues }), recipePrompt({ recipe, recipeValues })]
  turn.addForModel(texts.filter(Boolean).join('\n\n'))
}
