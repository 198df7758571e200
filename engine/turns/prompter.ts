import { type Connection, isConnectionLost } from '../connection.ts'
import type { Asker } from './tool-call.ts'

/** How long a page may be disconnected: an evening and a night. Only minutes in which the engine is awake count. */
const MAX_AWAY_MINUTES = 16 * 60

const SETTLING_MS = 5000

/**
 * The page that has sent a prompt. If its connection breaks, as happens whenever the computer sleeps, the turn
 * continues, and its questions wait until the page reconnects. The turn ends if the page is closed or stays
 * disconnected for too long.
 */
export class Prompter implements Asker {
  readonly #left = new AbortController()
  #client: Connection
  /** Aborted when the page reconnects, and when the turn ends. */
  #parting = new AbortController()
  #patience: NodeJS.Timeout | undefined
  #isGone = false
  /** Resolves with the turn's stop reason. */
  answer: Promise<{ stopReason: string }> | undefined

  constructor(client: Connection) {
    this.#client = client
    this.#watchConnection()
  }

  /** Aborted when the page has left for good. */
  get closed() {
    return this.#left.signal
  }

  get client() {
    return this.#client
  }

  /**
   * Call this when the page has reconnected. The engine may not have noticed yet that the first connection was lost.
   */
  reconnect(client: Connection) {
    this.detach()
    this.#client = client
    this.#parting = new AbortController()
    this.#watchConnection()
  }

  /**
   * Call this when the page has crashed. Its connection may only break a moment later. If the connection doesn't break
   * soon, it belongs to another page.
   */
  markCrashed() {
    this.#isGone = true
    setTimeout(() => (this.#isGone = false), SETTLING_MS).unref()
    if (this.#client.closed.aborted) this.#left.abort(this.#client.closed.reason)
  }

  /** Stops waiting for the page. Call this when the turn has ended. */
  detach() {
    clearInterval(this.#patience)
    this.#parting.abort()
  }

  #watchConnection() {
    const { closed } = this.#client
    const look = () => {
      if (this.#isGone || !isConnectionLost(closed)) return this.#left.abort(closed.reason)
      let minutes = 0
      this.#patience = setInterval(
        () => ++minutes >= MAX_AWAY_MINUTES && this.#left.abort(closed.reason),
        60_000,
      ).unref()
    }
    if (closed.aborted) look()
    else closed.addEventListener('abort', look, { once: true, signal: this.#parting.signal })
  }

  ask: Asker['ask'] = async (method, params, signal) => {
    const end = signal ? AbortSignal.any([signal, this.closed]) : this.closed
    for (;;) {
      const [client, parting] = [this.#client, this.#parting]
      const ending = AbortSignal.any([end, parting.signal])
      try {
        return await client.ask(method, params, ending)
      } catch (error) {
        if (!ending.aborted && !isConnectionLost(client.closed)) throw error
      }
      if (!ending.aborted) await new Promise((resolve) => ending.addEventListener('abort', resolve, { once: true }))
      end.throwIfAborted()
      if (parting === this.#parting) throw new Error('The turn has ended.')
    }
  }
}
