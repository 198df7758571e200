import { listOrEmpty, textOrEmpty } from '../../../../shared/checks.ts'
import { isRecord } from '../../../../shared/is-record.ts'
import type { LaneDigest } from '../../../../shared/swarm/lane-digest.ts'
import type { LaneWork } from '../lane-records.ts'
import { laneWorkOf } from './lane-work.ts'

type Channel = NonNullable<LaneWork['liveChannel']>

interface Growth {
  transcript: number[]
  thinking: number[]
  channel: Channel
}

const growths = new Map<string, Growth>()

const growthKey = (scope: string, key: string) => `${scope}::${key}`

export function forgetLiveChannels(scope: string): void {
  for (const key of growths.keys()) if (key.startsWith(growthKey(scope, ''))) growths.delete(key)
}

const hasRisen = (now: number[], before: number[]) => now.some((figure, at) => figure > before[at]!)
const hasFallen = (now: number[], before: number[]) => now.some((figure, at) => figure < before[at]!)

function growingChannel(transcript: number[], thinking: number[], before: Growth | undefined): Channel {
  const isNew = !before || (hasFallen(transcript, before.transcript) && !hasRisen(transcript, before.transcript))
  if (isNew) return transcript.some((figure) => figure > 0) ? 'transcript' : 'thinking'
  const saysMore = hasRisen(transcript, before.transcript)
  if (saysMore === hasRisen(thinking, before.thinking)) return before.channel
  return saysMore ? 'transcript' : 'thinking'
}

/** Which text of a lane grows: what it says or what it thinks. */
function liveChannelOf(key: string, work: LaneWork, isDone: boolean): Channel {
  const transcript = [work.transcriptBytes ?? 0, textOrEmpty(work.fullTranscript).length]
  const thinking = [work.thinkingBytes ?? 0, work.thinkingChars ?? 0, textOrEmpty(work.fullThinking).length]
  const channel = isDone ? 'transcript' : growingChannel(transcript, thinking, growths.get(key))
  growths.set(key, { transcript, thinking, channel })
  return channel
}

/** What a lane's digest says, to be laid over what the log said of the lane. */
export function mergeLaneDigest(
  lane: { scope: string; key: string; isDone?: boolean },
  digest: LaneDigest | undefined,
): LaneWork {
  const key = growthKey(lane.scope, lane.key)
  // Nothing is remembered of a lane that has written nothing: its first texts would all seem to have grown.
  if (!isRecord(digest)) return { liveChannel: lane.isDone ? 'transcript' : (growths.get(key)?.channel ?? 'thinking') }
  const work = laneWorkOf(digest)
  const isDone = lane.isDone === true || work.phase === 'done'
  return { ...work, liveChannel: liveChannelOf(key, work, isDone) }
}

/** Whether a lane's last call runs still. */
export function isLastCallRunning(digest: LaneDigest | undefined): boolean {
  const last = listOrEmpty(digest?.calls).at(-1)
  return isRecord(last) && typeof last.ok !== 'boolean'
}
