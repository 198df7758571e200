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

/** Workers are shown a text without the blanks around it. */
const bareLinesOf = (text: string) => new Set(text.split('\n').map((line) => line.trim()))

/** A text with the lines of another one that neither it nor a known one has. */
export function withMore(text: string, other: string, known: string): string {
  const old = bareLinesOf(`${text}\n${known}`)
  const more = other.split(/\r?\n/).filter((line) => line.trim() && !old.has(line.trim()))
  return more.length > 0 ? `${text.trimEnd()}\n${more.join('\n')}\n` : text
}

/** A text without the lines that another one has and a known one has not. */
export function withoutNews(text: string, other: string, known: string): string {
  const [news, old] = [bareLinesOf(other), bareLinesOf(known)]
  const lines = text.split(/\r?\n/)
  return lines.filter((line) => old.has(line.trim()) || !news.has(line.trim())).join('\n')
}
