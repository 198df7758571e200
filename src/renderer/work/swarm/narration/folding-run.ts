import type { EventFields } from '../event-fields.ts'
import { NO_RUN_FACTS, type RunFold } from '../run-records.ts'
import { createLineList, type LineList, type Look } from './line-list.ts'

const COMPACT_LINES = 30
const VERBOSE_LINES = 200

/** Adds lines to the list for a glance, to the one with everything, or to both. */
interface Narrator {
  both: (look: Look, text: string, sub?: string) => void
  /** One line in both lists, whose detail stands in the long one only. */
  detailed: (look: Look, text: string, sub?: string) => void
  compact: (look: Look, text: string, sub?: string) => number
  verbose: (look: Look, text: string, sub?: string) => number
}

/** A run whose log is being read. */
export interface FoldingRun {
  nodeLabel: (id: string) => string
  /** The answer so far. Its members are replaced, never changed: earlier answers hold them too. */
  facts: Omit<RunFold, 'activity' | 'verbose'>
  tell: Narrator
  compactLines: LineList
  verboseLines: LineList
  /** The time of the event that is being read. */
  at: string | undefined
  /** The slices that the opener cut last. */
  slices: string[]
}

/** What the events of one subject do to a run, by their kind. */
export type EventHandlers = Record<string, (event: EventFields) => void>

export function newFoldingRun(nodeLabel: FoldingRun['nodeLabel']): FoldingRun {
  const compactLines = createLineList(COMPACT_LINES)
  const verboseLines = createLineList(VERBOSE_LINES)
  const compact: Narrator['compact'] = (...line) => compactLines.add(run.at, ...line)
  const verbose: Narrator['verbose'] = (...line) => verboseLines.add(run.at, ...line)
  const run: FoldingRun = {
    nodeLabel,
    compactLines,
    verboseLines,
    at: undefined,
    slices: [],
    tell: {
      compact,
      verbose,
      both(...line) {
        compact(...line)
        verbose(...line)
      },
      detailed(look, text, sub) {
        compact(look, text)
        verbose(look, text, sub)
      },
    },
    facts: { ...NO_RUN_FACTS, phase: 'Starting…' },
  }
  return run
}
