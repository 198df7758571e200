/** A list in parts of the same length, the last of which may be shorter. */
export const inParts = <T>(list: readonly T[], length: number): T[][] =>
  Array.from({ length: Math.ceil(list.length / length) }, (_, at) => list.slice(at * length, (at + 1) * length))

/** Whether two lists hold the same items in the same order. */
export const isSameList = <T>(a: readonly T[], b: readonly T[]) =>
  a.length === b.length && a.every((item, at) => item === b[at])

export const arrayOrEmpty = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** The items of a list as texts, whatever they are. */
export const textsOf = (value: unknown): string[] => arrayOrEmpty(value).map(textFormOf)

function textFormOf(value: unknown) {
  if (typeof value === 'object') return value ? JSON.stringify(value) : ''
  return String(value ?? '')
}
