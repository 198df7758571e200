import { statSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { readTextFile } from '../../../src/main/files/guarded-read.ts'
import { expandHome } from '../../../src/main/folders/path-roots.ts'
import { withoutHiddenCharacters } from '../../../src/shared/hidden-characters.ts'
import type { Recipe, RecipeParameter, SubRecipe } from '../../../src/shared/protocol/recipes.ts'
import type { Tool } from '../tools/toolbox.ts'
import { announceHelper } from '../turns/announce-helper.ts'
import type { ToolNotice, ToolResult } from '../turns/tool-call.ts'
import type { Turn } from '../turns/turn.ts'
import { parseRunnableRecipe } from '../world/recipe-text.ts'
import type { SessionFacts } from '../world/sessions.ts'
import type { World } from '../world/world.ts'
import { lastAnswer } from './last-answer.ts'
import { completeValues, isNeeded } from './parameters.ts'
import { modelOfRecipe } from './recipe-session.ts'
import { openingPrompt } from './recipe-texts.ts'

type Input = Record<string, unknown>

const LARGEST_FILE = 1024 * 1024

function readSubRecipe({ recipeFile, cwd }: SessionFacts, { path: given }: SubRecipe): Recipe {
  const path = resolve(recipeFile ? dirname(recipeFile) : cwd, String(expandHome(given)))
  const file = statSync(path, { throwIfNoEntry: false })
  if (!file?.isFile()) throw new Error(`The file of this sub-recipe is not there: ${path}`)
  if (file.size > LARGEST_FILE) throw new Error(`The file of this sub-recipe is larger than 1 MB: ${path}`)
  try {
    return withoutHiddenCharacters(parseRunnableRecipe(readTextFile(path, LARGEST_FILE) ?? ''))
  } catch {
    // What is wrong with it would quote a file that may be anything.
    throw new Error(`The file of this sub-recipe holds no recipe: ${path}`)
  }
}

const inputOf = ({ input_type, description, options }: RecipeParameter) => ({
  type: input_type === 'number' || input_type === 'boolean' ? input_type : 'string',
  description,
  ...(input_type === 'select' && options?.length && { enum: options }),
})

/** The parameters that are left to the model. */
const openParameters = (recipe: Recipe | undefined, { values }: SubRecipe) =>
  (recipe?.parameters ?? []).filter(({ key }) => !Object.hasOwn(values ?? {}, key))

/** The sub-recipes of a chat, as a model is told of them. One whose file cannot be read says so when it is called. */
export function describeSubRecipes(facts: SessionFacts) {
  return (facts.recipe?.sub_recipes ?? []).map((sub) => {
    let recipe: Recipe | undefined
    try {
      recipe = readSubRecipe(facts, sub)
    } catch {}
    const parameters = openParameters(recipe, sub)
    const purpose = sub.description || recipe?.description || ''
    return {
      sub,
      name: `subrecipe__${sub.name}`,
      description:
        `Has a helper carry out the recipe “${recipe?.title ?? sub.name}”, and gives its answer. ${purpose}`.trim(),
      inputSchema: {
        type: 'object',
        properties: Object.fromEntries(parameters.map((parameter) => [parameter.key, inputOf(parameter)])),
        required: parameters.filter(isNeeded).map(({ key }) => key),
      },
    }
  })
}

export const subRecipeTools = (world: World, turn: Turn): Tool[] =>
  describeSubRecipes(turn.session.facts).map(({ sub, ...described }) => ({
    ...described,
    runsBesideOthers: !sub.sequential_when_repeated,
    use: (input) => ({ name: described.name, input }),
    run: (input, notify) => runSubRecipe(world, turn, sub, input, notify),
  }))

async function runSubRecipe(
  world: World,
  turn: Turn,
  sub: SubRecipe,
  input: Input,
  notify: ToolNotice,
): Promise<ToolResult> {
  const parent = turn.session.facts
  // Nobody was shown this file, so nothing of it may start a program.
  const { extensions: _extensions, sub_recipes: _subRecipes, ...recipe } = readSubRecipe(parent, sub)
  const given = openParameters(recipe, sub).flatMap(({ key }) => {
    const value = Object.hasOwn(input, key) ? input[key] : null
    return value == null ? [] : [[key, typeof value === 'string' ? value : JSON.stringify(value)]]
  })
  const helper = world.sessions.create({
    type: 'sub_vevev',
    parent: parent.id,
    title: recipe.title,
    cwd: parent.cwd,
    ...modelOfRecipe(world, recipe, parent),
    thinkingEffort: parent.thinkingEffort,
    extensions: structuredClone(parent.extensions),
    mode: world.modeOf(turn.session),
    recipe,
    recipeValues: completeValues(recipe, { ...Object.fromEntries(given), ...sub.values }),
  })
  const { tellCall, marlo } = announceHelper(helper, notify)
  const thrown = await turn.runHelper(helper, openingPrompt(helper.facts), tellCall).then(
    () => undefined,
    ({ message }: Error) => message,
  )
  turn.signal.throwIfAborted()
  const { lastTurn } = helper.facts
  const reason = thrown ?? (lastTurn && (lastTurn.kind === 'failed' ? lastTurn.reason : 'It was stopped.'))
  if (reason) return { failed: true, rawOutput: `The helper did not finish: ${reason}`, marlo }
  return { content: [{ type: 'text', text: lastAnswer(helper) || 'The helper finished without an answer.' }], marlo }
}
