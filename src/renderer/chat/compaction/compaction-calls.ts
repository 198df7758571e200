import type { CompactionPreview, CompactionSteer } from '../../../shared/protocol/compaction.ts'
import { getEngineClient } from '../../engine/connection/engine-connection.ts'
import { createRequests } from '../requests.ts'

/** What a compaction of the chat would keep, and the person's note for it. */
export async function readCompactionPreview(sessionId: string): Promise<CompactionPreview> {
  const { marlo } = await getEngineClient()
  return marlo.sessionCompactionPreview_unstable({ sessionId })
}

/** Answers the note as the engine keeps it. */
export async function saveCompactionSteer(sessionId: string, steer: CompactionSteer): Promise<CompactionSteer> {
  const { marlo } = await getEngineClient()
  return (await marlo.sessionCompactionSteer_unstable({ sessionId, steer })).steer
}

/** The prompt that compacts a chat. */
export const compactCommand = (note?: string): string => (note?.trim() ? `/compact ${note.trim()}` : '/compact')

/** Opens the context tab of a chat's rail. */
export const { register: registerContextRailOpener, ask: openContextRail } = createRequests<string>()
