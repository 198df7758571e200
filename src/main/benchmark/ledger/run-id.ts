/**
 * A run id comes from a folder in which a model ran commands, and names a folder that is written, moved and deleted.
 * What could lead elsewhere is none.
 */
export const isRunId = (value: unknown): value is string =>
  typeof value === 'string' && value.length <= 200 && /^[^/\\\p{Cc}]+$/u.test(value) && value !== '.' && value !== '..'
