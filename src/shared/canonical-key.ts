import { isRecord } from './is-record.ts'

/** The same text for values that differ only in the order of members, or in members without a value. */
export function canonicalKey(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonicalKey).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null'
  const names = Object.keys(value).filter((name) => value[name] !== null && value[name] !== undefined)
  const members = names.sort().map((name) => `${JSON.stringify(name)}:${canonicalKey(value[name])}`)
  return `{${members.join(',')}}`
}
