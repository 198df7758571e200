import { PENDING_HEADING } from '../../../src/shared/agent-desk/desk-files.ts'

/*
 * The person writes in a desk's documents too, at any time. So the desk takes back only what it has written itself, or has
 * read.
 */

const HOW_TO_ANSWER = 'Answer in Vesk. What you write here stays, but the agent does not read it.'

/** An entry of the desk's in the list of what only the person can clear. */
export interface Entry {
  text: string
  isOpen: boolean
}

/** The list without the entries that are settled, and with the open ones that it lacks. */
export function withEntries(list: string, entries: readonly Entry[]): string {
  const start = `${PENDING_HEADING}\n\n${HOW_TO_ANSWER}\n`
  let text = list.includes(HOW_TO_ANSWER) ? list : `${start}\n${list.replace(PENDING_HEADING, '').trimStart()}`
  if (!text.endsWith('\n')) text += '\n'
  const open = new Set(entries.flatMap((entry) => (entry.isOpen ? [entry.text] : [])))
  for (const entry of entries) if (!open.has(entry.text)) text = text.replace(`\n- ${entry.text}\n`, () => '\n')
  for (const entry of open) if (!text.includes(`\n- ${entry}\n`)) text += `- ${entry}\n`
  return text
}

/** A new text for one that was read, with the lines that have come into that since, below what they stood below. */
export function withUnread(text: string, read: string, now: string): string {
  const [lines, before, after] = [text, read, now].map((each) => each.split('\n')) as [string[], string[], string[]]
  const more = after.length - before.length
  const start = after.findIndex((line, i) => line !== before[i])
  const end = after.findLastIndex((line, i) => line !== before[i - more]) + 1
  const unread = after.slice(start, Math.max(end, start + more))
  if (start < 0 || text.includes(unread.join('\n').trim())) return text
  const above = after.slice(0, start).findLast((line) => line.trim() && lines.includes(line))
  lines.splice(above === undefined ? 0 : lines.indexOf(above) + 1, 0, ...unread)
  return lines.join('\n')
}
