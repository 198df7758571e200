import { clarifyEventHandlers } from './clarify-events.ts'
import { fleetEventHandlers } from './fleet-events.ts'
import type { EventHandlers, FoldingRun } from './folding-run.ts'
import { judgeEventHandlers } from './judge-events.ts'
import { mergeEventHandlers } from './merge-events.ts'
import { noteEventHandlers } from './note-events.ts'
import { planEventHandlers } from './plan-events.ts'
import { repairEventHandlers } from './repair-events.ts'
import { researchEventHandlers } from './research-events.ts'
import { shardEventHandlers } from './shard-events.ts'
import { startEventHandlers } from './start-events.ts'
import { taskEventHandlers } from './task-events.ts'
import { verdictEventHandlers } from './verdict-events.ts'

const HANDLER_FACTORIES: ((run: FoldingRun) => EventHandlers)[] = [
  startEventHandlers,
  planEventHandlers,
  researchEventHandlers,
  clarifyEventHandlers,
  taskEventHandlers,
  judgeEventHandlers,
  shardEventHandlers,
  mergeEventHandlers,
  repairEventHandlers,
  verdictEventHandlers,
  noteEventHandlers,
  fleetEventHandlers,
]

/** Returns the handler for each kind of event. Events of other kinds are ignored. */
export const collectEventHandlers = (run: FoldingRun): Map<string, EventHandlers[string]> =>
  new Map(HANDLER_FACTORIES.flatMap((subject) => Object.entries(subject(run))))
