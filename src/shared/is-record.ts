/** Whether a value of unknown origin has members to look at. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** What is no record has no members. */
export const membersOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})
