import { keptIfSame } from '../kept-if-same.ts'
import { isSameList } from '../lists.ts'
import { oncePerObject } from '../once-per-object.ts'
import type { LaneDigest } from './lane-digest.ts'
import { laneKeyOfFile } from './lane-key.ts'
import type { SwarmRunEvent, SwarmRunSnapshot } from './run-snapshot.ts'

/*
 * A page reads a run several times a second, and a run can hold many thousand events and lanes with long transcripts.
 * So it says what it holds and is told only the rest. What has not changed stays the same record there, by which all
 * that is made of it knows that nothing is to be done.
 */

/** How far a page has read a run. Only the reader looks into it. */
export interface RunPosition {
  /** Which lanes' files, and how often these had changed. */
  lanes: number
  revision: number
  /** Which event log, and how many of its events. */
  generation: number
  events: number
}

/** What a lane's transcript has become: the end of the known text, and what follows it. */
export interface TextGrowth {
  keeps: number
  added: string
  /** The size of the whole file. */
  bytes: number
}

export interface LaneText {
  text: string
  bytes: number
}

/** The files of one lane. */
export interface LaneFiles {
  digest: LaneDigest
  mtime: number
  thinking?: LaneText
  transcript?: LaneText
}

/** Members that are missing are as they were; a text that is null is gone. */
export interface LaneNews {
  digest?: LaneDigest
  mtime?: number
  thinking?: TextGrowth | null
  transcript?: TextGrowth | null
}

type RunState = Omit<SwarmRunSnapshot, 'events' | 'activity' | 'activityMtimes'>

export interface SwarmRunNews extends RunState {
  position: RunPosition
  /** How many of the known events stay. */
  keepsEvents: number
  events: SwarmRunEvent[]
  /** The names of all lanes' files, when others are there than before. */
  laneNames?: string[]
  lanes: [name: string, news: LaneNews][]
}

/** So much of a transcript is shown; the whole is read when somebody wants it. */
export const TRANSCRIPT_LIMIT = 200_000
export const THINKING_LIMIT = 400_000

const digestOf = ({ digest, thinking, transcript }: LaneFiles): LaneDigest => ({
  ...digest,
  ...(thinking && { full_thinking: thinking.text, thinking_bytes: thinking.bytes }),
  ...(transcript && {
    full_transcript: transcript.text,
    transcript_bytes: transcript.bytes,
    transcript_clipped: transcript.bytes > TRANSCRIPT_LIMIT,
  }),
})

/** By the name of its files, and by its key where that is another. */
const byKey = <T>(lanes: Iterable<[name: string, value: T]>): Record<string, T> =>
  Object.fromEntries(
    [...lanes].flatMap(([name, value]) =>
      name.includes('~')
        ? [
            [name, value],
            [laneKeyOfFile(name), value],
          ]
        : [[name, value]],
    ),
  )

export function laneMaps(
  lanes: ReadonlyMap<string, LaneFiles>,
  digestFor = digestOf,
): Pick<SwarmRunSnapshot, 'activity' | 'activityMtimes'> {
  const all = [...lanes]
  return {
    activity: byKey(all.map(([name, files]) => [name, digestFor(files)])),
    activityMtimes: byKey(all.map(([name, { mtime }]) => [name, mtime])),
  }
}

/** What a page holds of a run. */
export interface HeldRun {
  position: RunPosition
  snapshot: SwarmRunSnapshot
  lanes: ReadonlyMap<string, LaneFiles>
}

/** The same record for the same files. */
const heldDigestOf = oncePerObject(digestOf)

function grownText(known: LaneText | undefined, growth: TextGrowth | null | undefined): LaneText | undefined {
  if (growth === undefined) return known
  if (growth === null) return undefined
  const { keeps, added, bytes } = growth
  return { text: (keeps > 0 && known ? known.text.slice(-keeps) : '') + added, bytes }
}

function changedLanes(held: HeldRun | null, { laneNames, lanes }: SwarmRunNews): HeldRun['lanes'] {
  const before: HeldRun['lanes'] = held?.lanes ?? new Map()
  if (lanes.length === 0 && !laneNames) return before
  const changed = new Map(lanes)
  const files = (name: string): [string, LaneFiles][] => {
    const known = before.get(name)
    const news = changed.get(name)
    if (!news) return known ? [[name, known]] : []
    const thinking = grownText(known?.thinking, news.thinking)
    const transcript = grownText(known?.transcript, news.transcript)
    const digest = news.digest ?? known?.digest ?? {}
    const mtime = news.mtime ?? known?.mtime ?? 0
    return [[name, { digest, mtime, ...(thinking && { thinking }), ...(transcript && { transcript }) }]]
  }
  return new Map((laneNames ?? [...before.keys()]).flatMap(files))
}

/** What a page holds when it has heard the news: the same record when there were none. */
export function withRunNews(held: HeldRun | null, news: SwarmRunNews): HeldRun {
  const { position, keepsEvents, events: newEvents, laneNames: _names, lanes: _lanes, ...state } = news
  const before = held?.snapshot
  const lanes = changedLanes(held, news)
  const isSameLog = before && keepsEvents === before.events.length && newEvents.length === 0
  const events = isSameLog ? before.events : [...(before?.events.slice(0, keepsEvents) ?? []), ...newEvents]
  const snapshot: SwarmRunSnapshot = {
    ...state,
    clarify: keptIfSame(before?.clarify ?? null, state.clarify),
    events,
    ...(before && lanes === held.lanes
      ? { activity: before.activity, activityMtimes: before.activityMtimes }
      : laneMaps(lanes, heldDigestOf)),
  }
  const isSame =
    before &&
    isSameList(Object.keys(before), Object.keys(snapshot)) &&
    isSameList(Object.values(before), Object.values(snapshot))
  return { position, lanes, snapshot: isSame ? before : snapshot }
}
