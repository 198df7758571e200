import type { Stats } from 'node:fs'
import { readForeignText } from '../../files/guarded-read.ts'

/** Two writes that follow each other closely can bear the same time. */
const SETTLED_MS = 50

/** A small file that is read again only when it has changed. What it says is the same value until then. */
export class KnownFile<T> {
  #seen: string | undefined
  #text: string | undefined
  #value: T | undefined

  constructor(
    readonly path: string,
    private readonly parse: (text: string) => T,
  ) {}

  /** Undefined for a file that is not there or cannot be read. */
  async read(stats: Stats | undefined): Promise<T | undefined> {
    const seen = stats && [stats.ino, stats.size, stats.mtimeMs].join()
    if (seen && seen === this.#seen) return this.#value
    const isSettled = stats && Math.abs(Date.now() - stats.mtimeMs) > SETTLED_MS
    const text = stats && (await readForeignText(this.path).catch(() => undefined))
    if (text !== this.#text) this.#value = text === undefined ? undefined : this.parse(text)
    this.#text = text
    this.#seen = isSettled ? seen : undefined
    return this.#value
  }
}
