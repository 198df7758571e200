/**
 * Whether two records hold the same values. Each read of a run makes its lanes and notes anew, also those that have
 * not changed: whoever draws them need not do so again.
 */
export function isSameRecord<T extends object>(a: T | undefined, b: T | undefined): boolean {
  if (a === b) return true
  if (!a || !b) return false
  const keys = Object.keys(a) as (keyof T)[]
  return keys.length === Object.keys(b).length && keys.every((key) => Object.is(a[key], b[key]))
}
