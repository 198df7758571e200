import { OpenedSessionMeta } from '../../../shared/protocol/acp.ts'
import type { SessionInfo } from '../../../shared/protocol/sessions.ts'
import { fittingMembers } from '../../../shared/protocol/validate.ts'
import { getEngineClient } from '../connection/engine-connection.ts'
import { notBehind } from './chats-behind.ts'
import { readSessionInfo } from './session-calls.ts'

export interface OpenedSession {
  sessionInfo: SessionInfo
  meta: OpenedSessionMeta
}

/** An answer's `_meta` is read member by member: one that is off must not keep a session shut. */
export const openedMetaOf = ({ _meta }: { _meta?: unknown }): OpenedSessionMeta =>
  fittingMembers(OpenedSessionMeta, _meta)

const loads = new Map<string, Promise<OpenedSession>>()

export const isSessionLoadPending = (sessionId: string) => loads.has(sessionId)

/** Loads of one session that are wanted at the same time are one. */
export function loadSessionShared(sessionId: string): Promise<OpenedSession> {
  const running = loads.get(sessionId)
  if (running) return running
  const load = loadSessionFromEngine(sessionId).finally(() => loads.delete(sessionId))
  loads.set(sessionId, load)
  return load
}

/** The engine replays the conversation as updates before it answers. */
async function loadSessionFromEngine(sessionId: string): Promise<OpenedSession> {
  const { cwd } = await readSessionInfo(sessionId)
  const client = await getEngineClient()
  const answer = await client.loadSession({ sessionId, cwd, mcpServers: [] })
  const opened = { sessionInfo: await readSessionInfo(sessionId), meta: openedMetaOf(answer) }
  if (!client.signal.aborted) notBehind(sessionId)
  return opened
}
