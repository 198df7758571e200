/** A value of unknown kind as people read it: a text as it is, nothing as nothing, a record as JSON. */
export function plainText(value: unknown): string {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
