import { isNumber, isText, listOrEmpty, numberOrNull, textOrEmpty, textsOf } from '../../../shared/checks.ts'
import { membersOf } from '../../../shared/is-record.ts'

/** Reads the fields of an event, which another program wrote. What is of another type than expected is not there. */
export interface EventFields {
  all: Record<string, unknown>
  text: (name: string) => string
  /** A text, or a number as text. */
  value: (name: string) => string
  number: (name: string) => number | null
  /** A number that is 0 when it is not there. */
  count: (name: string) => number
  isTrue: (name: string) => boolean
  list: (name: string) => readonly unknown[]
  texts: (name: string) => string[]
  record: (name: string) => EventFields
  records: (name: string) => EventFields[]
}

export function readFields(from: unknown): EventFields {
  const all = membersOf(from)
  return {
    all,
    text: (name) => textOrEmpty(all[name]),
    value: (name) => (isText(all[name]) || isNumber(all[name]) ? String(all[name]) : ''),
    number: (name) => numberOrNull(all[name]),
    count: (name) => numberOrNull(all[name]) ?? 0,
    isTrue: (name) => all[name] === true,
    list: (name) => listOrEmpty(all[name]),
    texts: (name) => textsOf(all[name]),
    record: (name) => readFields(all[name]),
    records: (name) => listOrEmpty(all[name]).map(readFields),
  }
}
