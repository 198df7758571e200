import type { CompactionPreview, CompactionProgress, KeptPillar } from '../../../src/shared/protocol/compaction.ts'
import { type Entry, tokensOf, wordsOf } from '../world/conversation.ts'
import type { Session } from '../world/sessions.ts'
import { pause } from './streaming.ts'
import type { Turn } from './turn.ts'

const PARTS = [
  { heading: 'What this is about', ask: 'The goal in the words of the person.' },
  { heading: 'What was decided', ask: 'Every decision with its reason.' },
  { heading: 'Where it stands', ask: 'What is done and what is half done.' },
  { heading: 'What comes next', ask: 'The next step, ready to be taken.' },
]

/** The parts that are kept word for word, taken from the whole conversation. */
function keptParts(session: Session): KeptPillar[] {
  const { steer } = session.facts.compaction
  const asked: string[] = []
  const files = new Set<string>()
  const failed: string[] = []
  for (const { update } of session.entries) {
    if (update.sessionUpdate === 'user_message_chunk') asked.push(wordsOf([update.content]))
    if (update.sessionUpdate !== 'tool_call_update') continue
    if (update.status === 'failed') failed.push(update.title ?? 'A tool call')
    else for (const { path } of update.locations ?? []) files.add(path)
  }
  const pillars: [KeptPillar['id'], string[]][] = [
    ['asked', asked.filter(Boolean)],
    ['files', [...files]],
    ['failed', failed],
    ['notes', [steer.note ?? '', ...steer.pins].filter(Boolean)],
  ]
  return pillars.map(([id, items]) => ({ id, items, leftOut: 0, cut: 0, tokens: tokensOf(items.join('\n')) }))
}

export function previewCompaction(session: Session, contextLimit: number): CompactionPreview {
  const { steer, last, lastKept } = session.facts.compaction
  return {
    kept: keptParts(session),
    writtenParts: PARTS,
    alwaysHere: { ledgerTail: [] },
    steer,
    last,
    lastKept,
    keptBudgetTokens: Math.floor(contextLimit / 16),
  }
}

/**
 * Compacts the chat and reports each stage. A note that asks something is asked about first, unless it is to be
 * followed as written; one that holds the word "fail" makes the compaction fail.
 */
export async function compact(turn: Turn, given: string) {
  const { facts } = turn.session
  const { compaction } = facts
  const note = given || compaction.steer.note || undefined
  const began = Date.now()
  const tokensBefore = facts.usage.used
  const report = (progress: Partial<CompactionProgress> & Pick<CompactionProgress, 'stage'>, message: string) => {
    const status = {
      trigger: 'manual' as const,
      parts: [],
      partsTotal: PARTS.length,
      elapsedMs: Date.now() - began,
      tokensBefore,
      note,
      ...progress,
    }
    const running = status.stage === 'reading' || status.stage === 'writing'
    turn.tell({ type: running ? 'progress' : 'notice', message, compaction: status })
  }

  report({ stage: 'reading' }, 'Reading the conversation')
  await pause(turn, 400)
  if (note?.includes('?') && !compaction.steer.followAsWritten) {
    return report(
      { stage: 'question', noteVerdict: 'question', said: 'Is all of this to be kept, or only the answer?' },
      'A question',
    )
  }
  if (note?.includes('fail'))
    return report({ stage: 'failed', error: 'The summary could not be written' }, 'Compaction failed')

  const parts: string[] = []
  for (const [i, { heading }] of PARTS.entries()) {
    report({ stage: 'writing', parts: [...parts], writtenTokens: i * 60, writingMs: i * 250 }, 'Writing the summary')
    await pause(turn, 250)
    parts.push(heading)
  }
  const tokensAfter = Math.ceil(tokensBefore / 5)
  const noteVerdict = note ? ('ok' as const) : undefined
  compaction.last = {
    at: new Date().toISOString(),
    trigger: 'manual',
    tokensBefore,
    tokensAfter,
    elapsedMs: Date.now() - began,
    noteVerdict,
  }
  compaction.lastKept = keptParts(turn.session)
    .flatMap(({ items }) => items)
    .join('\n')
  if (!compaction.steer.standing) compaction.steer = { ...compaction.steer, note: undefined }
  facts.summary = { from: lastMoment(turn.session.entries), tokens: tokensAfter }
  report({ stage: 'done', parts, tokensAfter, noteVerdict }, 'Conversation compacted')
}

const lastMoment = (entries: readonly Entry[]) => entries.at(-1)?.created ?? 0
