import { goalIn } from '../loops/tick-prompt.ts'
import type { Turn } from '../turns/turn.ts'
import type { World } from '../world/world.ts'
import { askForValues, presetValues } from './parameters.ts'
import { expandSlashCommand } from './slash-commands.ts'

const NO_RETRY =
  'This recipe has retry settings. The built-in engine does not carry them out: no check is run, and nothing is tried again.'

const NOBODY_HERE =
  'This runs on a schedule, and nobody is here to answer a question. Decide yourself where you can. Where you cannot, say what was missing.'

/** What recipes add to a turn before its model is asked. */
export function beginRecipeTurn(world: World, turn: Turn, canAsk: boolean): Promise<void> {
  const { facts, entries } = turn.session
  // Not before the first prompt: a chat that shows anything no longer counts as new, and would not send it.
  if (facts.recipe?.retry && !entries.some(({ notices }) => notices?.includes(NO_RETRY))) turn.note(NO_RETRY)
  if (turn.isOwnWork && facts.type === 'scheduled') turn.addForModel(NOBODY_HERE)
  const goal = turn.isOwnWork && goalIn(turn.text).trim()
  // A tick must not wait for a form: what is left open there, the model finds in the goal, or asks for.
  if (goal) return expandSlashCommand(world, turn, goal, async (recipe) => presetValues(recipe))
  const person = canAsk ? turn.asker : undefined
  return expandSlashCommand(world, turn, turn.text, (recipe) => askForValues(facts.id, recipe, person, turn.signal))
}
