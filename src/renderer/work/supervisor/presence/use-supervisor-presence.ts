import { useEffect } from 'react'
import type { SupervisorPresence } from '../../../../shared/supervisor/presence.ts'
import { useStore } from '../../../stores/use-store.ts'
import { type PresenceQuery, presencePoll } from './presence-poll.ts'

/** Who supervises, once that is known. It is asked for again only while somebody can see the answer. */
export function useSupervisorPresence(
  { jobId, sessionId }: PresenceQuery = {},
  isSeen = true,
): SupervisorPresence | undefined {
  const poll = presencePoll({ jobId, sessionId })
  useEffect(() => (isSeen ? poll.watch() : undefined), [poll, isSeen])
  return useStore(poll.presence)
}
