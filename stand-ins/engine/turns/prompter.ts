import { type Connection, isLost } from '../connection.ts'
import type { Asker } from './tool-call.ts'

/** An evening and a night. Only minutes in which the engine is awake count. */
const PATIENCE_MIN = 16 * 60

const SETTLING_MS = 5000

/**
 * The page that sent a prompt. When its connection breaks, as it does each time that the computer sleeps, the turn goes
 * on, and what it asks waits until the page is back. It ends when the page leaves, or stays away for too long.
 */
export class Prompter implements Asker {
  readonly #left = new AbortController()
  #client: Connection
  /** Aborted when the page is back with another client, and at the turn's end. */
  #parting = new AbortController()
  #patience: NodeJS.Timeout | undefined
  #isGone = false
  /** How its turn ends. */
  answer: Promise<{ stopReason: string }> | undefined

  constructor(client: Connection) {
    this.#client = client
    this.#follow()
  }

  /** Aborted when the page has left for good. */
  get closed() {
    return this.#left.signal
  }

  get client() {
    return this.#client
  }

  /** The page is back, with another connection. The engine may not have noticed that it had lost the first. */
  comeBack(client: Connection) {
    this.rest()
    this.#client = client
    this.#parting = new AbortController()
    this.#follow()
  }

  /** The page has crashed. Its connection may break only a moment later, and one that holds is another page's. */
  giveUp() {
    this.#isGone = true
    setTimeout(() => (this.#isGone = false), SETTLING_MS).unref()
    if (this.#client.closed.aborted) this.#left.abort(this.#client.closed.reason)
  }

  /** Its turn has ended. */
  rest() {
    clearInterval(this.#patience)
    this.#parting.abort()
  }

  #follow() {
    const { closed } = this.#client
    const look = () => {
      if (this.#isGone || !isLost(closed)) return this.#left.abort(closed.reason)
      let minutes = 0
      this.#patience = setInterval(() => ++minutes >= PATIENCE_MIN && this.#left.abort(closed.reason), 60_000).unref()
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
        if (!ending.aborted && !isLost(client.closed)) throw error
      }
      if (!ending.aborted) await new Promise((resolve) => ending.addEventListener('abort', resolve, { once: true }))
      end.throwIfAborted()
      if (parting === this.#parting) throw new Error('The turn has ended.')
    }
  }
}
