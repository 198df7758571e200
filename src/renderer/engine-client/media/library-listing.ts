export interface ListOptions {
  limit?: number
  offset?: number
  sessionId?: string
}

export const toListParams = ({ limit, offset, sessionId }: ListOptions) => ({ limit, offset, session_id: sessionId })

/** For sorting by date. Anything that isn't a date counts as older than every date. */
export function getCreationTime({ createdAt }: { createdAt: string }): number {
  const time = Date.parse(createdAt)
  return Number.isNaN(time) ? Number.MIN_SAFE_INTEGER : time
}
