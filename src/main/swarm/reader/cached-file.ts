import type { Stats } from 'node:fs'
import { readUntrustedText } from '../../../node/files/guarded-read.ts'
import { tryParseUntrustedJson } from '../../../shared/parse-json.ts'

/**
 * A file that was changed less than this long ago is always read again, because two writes in quick succession can
 * leave the same date on it.
 */
const MIN_FILE_AGE_MS = 50

/** A small JSON file that is only read again if it has changed. Until then, `read` returns the same value. */
export class CachedFile {
  #seen: string | undefined
  #text: string | undefined
  #value: unknown

  constructor(readonly path: string) {}

  /** Undefined if the file doesn't exist, can't be read or is damaged. */
  async read(stats: Stats | undefined): Promise<unknown> {
    const seen = stats && [stats.ino, stats.size, stats.mtimeMs].join()
    if (seen && seen === this.#seen) return this.#value
    const isSettled = stats && Math.abs(Date.now() - stats.mtimeMs) > MIN_FILE_AGE_MS
    const text = stats && (await readUntrustedText(this.path).catch(() => undefined))
    if (text !== this.#text) this.#value = text === undefined ? undefined : tryParseUntrustedJson(text)
    this.#text = text
    this.#seen = isSettled ? seen : undefined
    return this.#value
  }
}
