import type { WebSocketTransport } from './web-socket-transport.ts'

const CHECK_INTERVAL_MS = 5_000
/** How long a connection can be silent before the engine is asked for a sign of life. */
const SILENCE_MS = 10_000
/** How long to wait for a response. The engine may be busy, or the response may be stuck behind a long message. */
const RESPONSE_TIMEOUT_MS = 90_000
/**
 * For this long after a reconnect, responses may take longer than usual, because requests that timed out on the old
 * connection are sent again.
 */
const RETRY_MS = 300_000

type WatchedConnection = Pick<WebSocketTransport, 'heardAt' | 'unsent' | 'giveUp'>

let retryTimeoutMs = RESPONSE_TIMEOUT_MS

/**
 * Gives up a connection that has died silently, for example because the computer has switched networks or a router has
 * forgotten the connection. This only shows when a request gets no response. `sendPing` sends a request that costs the
 * engine little.
 */
export function watchConnection(connection: WatchedConnection, sendPing: () => void, closedSignal: AbortSignal): void {
  const madeAt = performance.now()
  let aliveAt = madeAt
  let askedAt = 0
  let limitMs = 0
  let unsent = 0

  const pingWithin = (ms: number) => {
    askedAt = performance.now()
    limitMs = ms
    sendPing()
  }
  const checkConnection = () => {
    const now = performance.now()
    // If the number of unsent bytes is going down, a long message is being sent, so the connection is alive. Short
    // messages prove nothing, because they just go into the system's buffer.
    const isSending = connection.unsent > 0 && connection.unsent < unsent
    unsent = connection.unsent
    aliveAt = isSending ? now : Math.max(aliveAt, connection.heardAt)
    if (aliveAt >= askedAt) {
      if (now - aliveAt >= SILENCE_MS) pingWithin(now - madeAt < RETRY_MS ? retryTimeoutMs : RESPONSE_TIMEOUT_MS)
    } else if (now - askedAt >= limitMs) {
      retryTimeoutMs = Math.max(RESPONSE_TIMEOUT_MS, 2 * limitMs)
      connection.giveUp()
    }
  }
  const timer = setInterval(checkConnection, CHECK_INTERVAL_MS)
  closedSignal.addEventListener('abort', () => clearInterval(timer))
  // The computer may be on another network now, so check whether the connection still works.
  window.addEventListener('online', () => pingWithin(SILENCE_MS), { signal: closedSignal })
}
