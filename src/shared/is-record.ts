/** Whether a value of unknown origin has members to look at. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** What a record says of a name from outside, which can also be one that every object knows. */
export const ownMember = <T>(record: Readonly<Record<string, T>>, name: string): T | undefined =>
  Object.hasOwn(record, name) ? record[name] : undefined

/** What is no record has no members. */
export const membersOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})
