import type { DiffLine } from './file-changes.ts'

/** What a call would change in a file, and what else it was asked. Nobody knows yet where in the file that is. */
export function readProposedChange(args: Record<string, unknown>): { lines: DiffLine[]; others: typeof args } {
  const { old_str: before, new_str: after, file_text: whole, ...others } = args
  if (typeof before === 'string' && typeof after === 'string')
    return { lines: changedLines(linesOf(before), linesOf(after)), others }
  if (typeof whole === 'string') return { lines: changedLines([], linesOf(whole)), others }
  return { lines: [], others: args }
}

/** A line break at the end begins no line. */
const linesOf = (text: string) => (text ? text.replace(/\n$/, '').split('\n') : [])

function changedLines(before: string[], after: string[]): DiffLine[] {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++
  const line = (kind: 'ctx' | 'del' | 'add') => (text: string) => ({ kind, text })
  return [
    ...before.slice(0, start).map(line('ctx')),
    ...before.slice(start, before.length - end).map(line('del')),
    ...after.slice(start, after.length - end).map(line('add')),
    ...before.slice(before.length - end).map(line('ctx')),
  ]
}
