import type { Turn } from '../turns/turn.ts'
import type { World } from '../world/world.ts'
import { expandSlashCommand } from './slash-commands.ts'

const NO_RETRY =
  'This recipe has retry settings. The built-in engine does not carry them out: no check is run, and nothing is tried again.'

/** What recipes add to a turn before its model is asked. */
export function beginRecipeTurn(world: World, turn: Turn, canAsk: boolean): Promise<void> | undefined {
  const { facts, entries } = turn.session
  // Not before the first prompt: a chat that shows anything no longer counts as new, and would not send it.
  if (facts.recipe?.retry && !entries.some(({ notices }) => notices?.includes(NO_RETRY))) turn.note(NO_RETRY)
  return turn.text.startsWith('/') ? expandSlashCommand(world, turn, canAsk) : undefined
}
