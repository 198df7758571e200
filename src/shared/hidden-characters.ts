import { isRecord } from './is-record.ts'

/**
 * Characters that nobody sees but a model reads, and the halves of which such ones could be put together later. The
 * one selector that gives an emoji its look is none.
 */
const HIDDEN = /(?!(?<=\p{Emoji})[\uFE0E\uFE0F])[\p{Default_Ignorable_Code_Point}\p{Surrogate}]/gu

function cleaned(value: unknown): unknown {
  if (typeof value === 'string') return value.replace(HIDDEN, '')
  if (Array.isArray(value)) return value.map(cleaned)
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [cleaned(key), cleaned(member)]))
}

export const hasHiddenCharacters = (value: object) => JSON.stringify(cleaned(value)) !== JSON.stringify(value)

/** A copy in which no text and no key has them. */
export const withoutHiddenCharacters = <T extends object | string>(value: T) => cleaned(value) as T
