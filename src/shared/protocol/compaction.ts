import { method } from './method.ts'
import { flag, list, listOrEmpty, maybe, type Out, oneOf, record, string, uint, withDefault } from './schema.ts'

export const CompactionTrigger = oneOf('manual', 'auto', 'recovery')
export type CompactionTrigger = Out<typeof CompactionTrigger>

/** What the engine made of the note: "missing" followed it as written, "notSent" kept it word for word. */
export const NoteVerdict = oneOf('ok', 'question', 'concern', 'missing', 'notSent')
export type NoteVerdict = Out<typeof NoteVerdict>

export const CompactionSteer = record({
  /** What must survive: a rule, a number, a decision. */
  note: maybe(string),
  /** For every compaction of the chat, not only the next. */
  standing: flag,
  /** Lines kept word for word. */
  pins: listOrEmpty(string),
  /** Follow the note without asking about it. */
  followAsWritten: flag,
})
export type CompactionSteer = Out<typeof CompactionSteer>

/** A part that a compaction keeps word for word. */
export const KeptPillar = record({
  id: oneOf('asked', 'files', 'failed', 'notes', 'ledger'),
  items: list(string),
  /** Older items left out to fit the budget. */
  leftOut: withDefault(uint, 0),
  /** Items cut to their start. */
  cut: withDefault(uint, 0),
  tokens: maybe(uint),
  error: maybe(string),
})
export type KeptPillar = Out<typeof KeptPillar>

export const LastCompaction = record({
  at: string,
  trigger: CompactionTrigger,
  tokensBefore: maybe(uint),
  tokensAfter: maybe(uint),
  elapsedMs: uint,
  noteVerdict: maybe(NoteVerdict),
  said: maybe(string),
})
export type LastCompaction = Out<typeof LastCompaction>

export const CompactionPreview = record({
  kept: list(KeptPillar),
  writtenParts: list(record({ heading: string, ask: string })),
  /** What every turn holds anyway. */
  alwaysHere: record({ scratchpad: maybe(string), ledgerTail: listOrEmpty(string) }),
  steer: CompactionSteer,
  last: maybe(LastCompaction),
  lastKept: maybe(string),
  /** Absent when the size of the context window is unknown; nothing is cut then. */
  keptBudgetTokens: maybe(uint),
  steerError: maybe(string),
})
export type CompactionPreview = Out<typeof CompactionPreview>

export const CompactionProgress = record({
  stage: oneOf('reading', 'writing', 'done', 'question', 'failed'),
  trigger: CompactionTrigger,
  tokensBefore: maybe(uint),
  tokensAfter: maybe(uint),
  writtenTokens: maybe(uint),
  /** Those written so far, of `partsTotal`. */
  parts: listOrEmpty(string),
  partsTotal: uint,
  elapsedMs: uint,
  writingMs: maybe(uint),
  note: maybe(string),
  noteVerdict: maybe(NoteVerdict),
  said: maybe(string),
  error: maybe(string),
  warning: maybe(string),
})
export type CompactionProgress = Out<typeof CompactionProgress>

export const compactionMethods = {
  '_marlo/unstable/session/compaction/preview': method({ sessionId: string }, CompactionPreview),
  '_marlo/unstable/session/compaction/steer': method(
    { sessionId: string, steer: CompactionSteer },
    { steer: CompactionSteer },
  ),
}
