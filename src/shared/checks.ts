import { isRecord } from './is-record.ts'
import { plainText } from './plain-text.ts'

/** Small words for checking a value that another process sent. One broken rule refuses it whole. */
export type Check = (value: unknown) => boolean

export const isText = (value: unknown): value is string => typeof value === 'string'
export const isNumber = (value: unknown): value is number => Number.isFinite(value)
export const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean'

export const isAmong =
  <const Word>(words: readonly Word[]) =>
  (value: unknown): value is Word =>
    words.includes(value as Word)

export const orNull =
  (check: Check): Check =>
  (value) =>
    value === null || check(value)

export const orAbsent =
  (check: Check): Check =>
  (value) =>
    value === undefined || check(value)

export const isListOf =
  (check: Check): Check =>
  (value) =>
    Array.isArray(value) && value.every(check)

/** A record whose members pass their checks; the compiler asks for a check of every member of `T`. */
export const isShaped =
  <T = Record<string, unknown>>(members: { [Name in keyof T]-?: Check }) =>
  (value: unknown): value is T =>
    isRecord(value) && Object.entries<Check>(members).every(([name, check]) => check(value[name]))

export const numberOrNull = (value: unknown): number | null => (isNumber(value) ? value : null)
export const numberOrZero = (value: unknown): number => numberOrNull(value) ?? 0
/** A text that is not empty. */
export const textOrNull = (value: unknown): string | null => (isText(value) && value !== '' ? value : null)
export const textOrAbsent = (value: unknown): string | undefined => (isText(value) ? value : undefined)
export const textOrEmpty = (value: unknown): string => (isText(value) ? value : '')
export const listOrEmpty = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])
/** The texts among a list's items. Whatever else is there is passed over. */
export const textItems = (value: unknown): string[] => listOrEmpty(value).filter(isText)
/** All items of a list as texts, whatever they are. */
export const textsOf = (value: unknown): string[] => listOrEmpty(value).map(plainText)
/** The milliseconds of a date and time, in whichever form the clock of this program can read. */
export const timeOrNull = (value: unknown): number | null => numberOrNull(Date.parse(textOrEmpty(value)))
