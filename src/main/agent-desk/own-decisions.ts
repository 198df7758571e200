import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, realpathSync, renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import {
  type DeskAsk,
  type DeskDecision,
  type DeskDraft,
  type KnownHere,
  readDrafts,
  readKnownHere,
} from '../../shared/agent-desk/desk-records.ts'
import { isText } from '../../shared/checks.ts'
import { membersOf } from '../../shared/is-record.ts'
import { parsedJson } from '../../shared/parsed-json.ts'
import { readTextFile, readTextInside } from '../files/guarded-read.ts'
import { writeFileSafely } from '../files/safe-write.ts'
import { pathRoots } from '../folders/path-roots.ts'
import { deskStateDir } from './desk-folder.ts'

/*
 * What the person has decided in Vesk, and what became of each draft. A desk's folder says so too, for any program that
 * reads it there; but it may be a clone, an archive or pulled into, and then others have written that, and after a switch
 * to another branch it says what was so before.
 */

/** A draft or a question, as the person saw it. */
export type Seen = Pick<DeskDraft & DeskAsk, 'id' | 'kind' | 'target' | 'body' | 'question' | 'why'>

const hashOf = (value: unknown) => createHash('sha256').update(JSON.stringify(value)).digest('hex')

function decisionsFolder(dir: string): string {
  let path = dir
  try {
    path = realpathSync(dir)
  } catch {
    // It has gone, and nothing is decided there.
  }
  return join(pathRoots().config, 'vevev-decisions', hashOf(path))
}

/** One that says something else, or goes elsewhere, is another: two branches may give one id to both. */
const fileOf = (dir: string, { id, kind, target, body, question, why }: Seen) =>
  join(decisionsFolder(dir), `${hashOf([id, kind, target, body, question, why])}.json`)

/** What was last decided about something at a desk, or what became of it after that. */
export const knownHere = (dir: string, item: Seen): KnownHere =>
  readKnownHere(parsedJson(readTextFile(fileOf(dir, item)) ?? '')) ?? {}

/** A draft that its folder lists as waiting, as it really stands. One that others have approved waits for the person. */
export function asKnownHere<D extends DeskDraft>(draft: D, known: KnownHere): D {
  if (known.status) return { ...draft, ...known }
  return draft.status === 'approved' && known.decision !== 'approve' ? { ...draft, status: 'staged' } : draft
}

function keep(dir: string, item: Seen, known: KnownHere) {
  const path = fileOf(dir, item)
  mkdirSync(decisionsFolder(dir), { recursive: true })
  writeFileSafely(path, JSON.stringify(known))
}

/** Takes the place of what was known of it before. */
export const keepDecision = (dir: string, item: Seen, decision: DeskDecision): void => keep(dir, item, decision)

/** The same for a draft that was posted, tried or settled. So an approval is for one post, whatever its folder says later. */
export const keepOutcome = (dir: string, draft: DeskDraft): void =>
  keep(dir, draft, { status: draft.status, result: draft.result, posted_tick: draft.posted_tick })

/** For a desk of which only its folder tells what became of its drafts. */
export function keepOutcomesOf(dir: string): void {
  let drafts: DeskDraft[] = []
  try {
    drafts = readDrafts(parsedJson(readTextInside(dir, join(deskStateDir(dir), 'prepared.json')) ?? '')) ?? []
  } catch {
    // It is no file of the desk's, or a link out of its folder.
  }
  for (const draft of drafts)
    if (!['staged', 'approved'].includes(draft.status ?? '') && !knownHere(dir, draft).decision) keepOutcome(dir, draft)
}

/** All that is kept of a desk, with the file in which it stands. */
function* keptOf(dir: string): Generator<[path: string, kept: Record<string, unknown>]> {
  const folder = decisionsFolder(dir)
  for (const name of existsSync(folder) ? readdirSync(folder) : [])
    yield [join(folder, name), membersOf(parsedJson(readTextFile(join(folder, name)) ?? ''))]
}

/** Before the second edition they were filed by their ids alone. */
export function fileAnew(dir: string): void {
  for (const [path, { of }] of keptOf(dir)) if (isText(of)) renameSync(path, join(dirname(path), `${of}.json`))
}

export const forgetDecision = (dir: string, item: Seen): void => rmSync(fileOf(dir, item), { force: true })

/** They may have been about another folder in this place. What was sent, was sent all the same. */
export function forgetDecisions(dir: string): void {
  for (const [path, { decision }] of keptOf(dir)) if (decision) rmSync(path)
}
