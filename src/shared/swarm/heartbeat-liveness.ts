/** An engine writes its heartbeat every five seconds. After this long it has stopped, or hangs. */
const SILENT_AFTER_MS = 45_000

export interface Heartbeat {
  heartbeat: number | null
  heartbeatExited: boolean
}

export type HeartbeatLiveness =
  | { state: 'exited'; at: number | null }
  | { state: 'unknown' }
  /** For how many ms nothing was heard. */
  | { state: 'silent'; since: number }
  | { state: 'alive' }

export function heartbeatLiveness({ heartbeat, heartbeatExited }: Heartbeat, now = Date.now()): HeartbeatLiveness {
  if (heartbeatExited) return { state: 'exited', at: heartbeat }
  if (heartbeat === null) return { state: 'unknown' }
  const since = now - heartbeat
  return since > SILENT_AFTER_MS ? { state: 'silent', since } : { state: 'alive' }
}
