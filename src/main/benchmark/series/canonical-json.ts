import { createHash } from 'node:crypto'
import { isRecord } from '../../../shared/is-record.ts'

/*
 * What is compared by its hash must always be the same text. Vesk has a form of its own, RFC 8785, and writes a second
 * one that must be the harness's to the byte.
 */

interface Form {
  number(value: number): string
  text(value: string): string
  /** In the order in which they are written. */
  keys(value: object): string[]
  /** What is said of a value that is none of JSON's. */
  refusal: string
}

function write(value: unknown, form: Form): string {
  if (value === null || typeof value === 'boolean') return String(value)
  if (typeof value === 'number') return form.number(value)
  if (typeof value === 'string') return form.text(value)
  // `map` would skip a hole in a list.
  if (Array.isArray(value)) return `[${Array.from(value, (item) => write(item, form)).join()}]`
  if (!isRecord(value)) throw new Error(form.refusal)
  const members = form.keys(value).map((key) => `${form.text(key)}:${write(value[key], form)}`)
  return `{${members.join()}}`
}

const UNSUPPORTED = 'Benchmark identity contains an unsupported value.'

const own: Form = {
  number(value) {
    if (!Number.isFinite(value)) throw new Error(UNSUPPORTED)
    return JSON.stringify(value)
  },
  text: JSON.stringify,
  keys: (value) => Object.keys(value).sort(),
  refusal: UNSUPPORTED,
}

const python: Form = {
  number(value) {
    if (!Number.isSafeInteger(value))
      throw new Error('The cohort holds a non-integer number; its Python bytes cannot be reproduced.')
    return JSON.stringify(value)
  },
  text: (value) =>
    JSON.stringify(value).replace(
      /[\u007f-\uffff]/g,
      (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`,
    ),
  // Python compares whole characters, as do the bytes of UTF-8.
  keys: (value) => Object.keys(value).sort((a, b) => Buffer.compare(Buffer.from(a), Buffer.from(b))),
  refusal: 'The cohort holds a value JSON cannot carry.',
}

export const canonicalJson = (value: unknown): string => write(value, own)

export const canonicalHash = (value: unknown): string => sha256(canonicalJson(value))

/** As Python writes it with sorted keys, without white space and in ASCII. */
export const pythonCanonicalJson = (value: unknown): string => write(value, python)

export const sha256 = (content: string | Uint8Array): string => createHash('sha256').update(content).digest('hex')
