import { PENDING_HEADING } from '../../../src/shared/agent-desk/desk-files.ts'

/*
 * The person writes in a desk's documents too, at any time. So the desk takes back only what it has written itself, or has
 * read.
 */

const HOW_TO_ANSWER = 'Answer in Vesk. What you write here stays, but the agent does not read it.'

/** An entry of the desk's in the list of what only the person can clear. */
export interface Entry {
  id?: string
  text: string
  isOpen: boolean
}

/**
 * The list without the entries that are settled, and with the open ones that it lacks. An entry is a line of the
 * list that ends with its id in brackets, whatever else a formatter has made of it.
 */
export function withEntries(list: string, entries: readonly Entry[]): string {
  const lineEnd = list.includes('\r\n') ? '\r\n' : '\n'
  let text = list.replaceAll('\r\n', '\n')
  if (!text.includes(HOW_TO_ANSWER))
    text = `${PENDING_HEADING}\n\n${HOW_TO_ANSWER}\n\n${text.replace(PENDING_HEADING, '').trimStart()}`
  // Earlier versions wrote them without an id.
  for (const entry of entries) text = text.replace(`\n- ${entry.text}\n`, () => `\n${lineOf(entry)}\n`)
  const lacking = new Set(entries.filter(({ isOpen }) => isOpen))
  const kept = text.split('\n').filter((line) => {
    const entry = /^[-*+] /.test(line) && entries.find(({ id }) => line.trimEnd().endsWith(`(${id})`))
    return !entry || lacking.delete(entry)
  })
  if (kept.at(-1) === '') kept.pop()
  return [...kept, ...[...lacking].map(lineOf), ''].join(lineEnd)
}

const lineOf = ({ id, text }: Entry) => `- ${text.replace(/\s+/g, ' ')} (${id})`

/** A new text for one that was read, with the lines that have come into that since, below what they stood below. */
export function withUnread(text: string, read: string, now: string): string {
  const [lines, before, after] = [text, read, now].map((each) => each.split(/\r?\n/)) as [string[], string[], string[]]
  const more = after.length - before.length
  const start = after.findIndex((line, i) => line !== before[i])
  const end = after.findLastIndex((line, i) => line !== before[i - more]) + 1
  const unread = after.slice(start, Math.max(end, start + more))
  if (start < 0 || text.includes(unread.join('\n').trim())) return text
  const above = after.slice(0, start).findLast((line) => line.trim() && lines.includes(line))
  lines.splice(above === undefined ? 0 : lines.indexOf(above) + 1, 0, ...unread)
  return lines.join('\n')
}
