import { escapeRegExp, type Marked, type Replacement, toSearchableText } from './matches.ts'

/** The Markdown marks that `read_document` returns. Asterisks may also belong to the text itself, as in 2*3. */
const MARK = /(\*{1,3}|~~|<\/?su[bp]>|\[|\]\((?:[^()\s]|\([^()\s]*\))+\))/

/** A mark, or the text between two marks. */
interface Part {
  text: string
  isMark: boolean
}

const joinParts = (parts: Part[]) => parts.map(({ text, isMark }) => (isMark ? '' : text)).join('')

/**
 * Returns a pattern that matches a mark if there is one, and captures it as the group with this number. The pattern
 * never backtracks, because that takes exponential time in a row of asterisks.
 */
const optionalPattern = (mark: string, group: number) => `(?=((?:${escapeRegExp(mark)})?))(?:\\${group})`

/** If the mark at this position opens a link, returns the one that ends it, which contains the address. */
function findLinkEnd(parts: string[], at: number): string | undefined {
  const next = parts.slice(at + 1).find((part) => part === '[' || part.startsWith(']('))
  return parts[at] === '[' && next !== '[' ? next : undefined
}

/**
 * Splits the text to find into marks and plain text. If the document itself contains the characters of a mark at that
 * place, they count as plain text.
 */
function splitSearchedText(find: string, document: string): Part[] {
  const wanted = toSearchableText(find).replace(/\s+/g, ' ')
  const patterns = wanted.split(MARK).map((part, i, parts) => {
    if (i % 2 === 0) return escapeRegExp(part)
    const end = findLinkEnd(parts, i)
    // The text itself may have brackets around a link, such as the number of a source.
    return end && !document.includes(end) ? '()' : optionalPattern(part, (i + 1) / 2)
  })
  const found = new RegExp(patterns.join('').trim()).exec(document)
  if (!found || document.includes(wanted.trim())) return [{ text: find, isMark: false }]
  const [, ...kept] = found
  return find.split(MARK).map((text, i) => ({ text, isMark: i % 2 === 1 && !kept[(i - 1) / 2] }))
}

/** Splits the new text into marks and plain text. It can have at most as many marks of each kind as the old text. */
function splitNewText(replace: string, old: Part[]): Part[] {
  const left = old.flatMap(({ text, isMark }) => (isMark ? text : []))
  const isInText = (mark: string) => old.some(({ text, isMark }) => !isMark && text.includes(mark))
  return replace.split(MARK).map((text, i, parts) => {
    const isWithinWord = /[\p{L}\p{N}]$/u.test(parts[i - 1] ?? '') && /^[\p{L}\p{N}]/u.test(parts[i + 1] ?? '')
    // The opening bracket of a link is only a mark if the address after the link text is a mark too.
    const mark = text === '[' ? findLinkEnd(parts, i) : text
    const isMark = i % 2 === 1 && mark !== undefined && left.includes(mark) && !(isWithinWord && isInText(text))
    if (isMark) left.splice(left.indexOf(text), 1)
    return { text, isMark }
  })
}

/** Returns the words between two marks. */
function findMarkedWords(parts: Part[]): Marked[] {
  const open: Marked[] = []
  const marked: Marked[] = []
  let at = 0
  for (const { text, isMark } of parts) {
    const opening = text.startsWith(']') ? '[' : text.replace('/', '')
    const begin = open.findLastIndex(({ mark }) => mark === opening)
    if (!isMark) at += text.length
    else if (begin < 0) open.push({ mark: text, from: at, to: at })
    else marked.push({ ...open.splice(begin)[0]!, mark: text, to: at })
  }
  return marked
}

/**
 * Removes the marks from both texts, and returns which of the marked words belong together. `document` is the whole
 * searchable text, as a single line.
 */
export function removeMarkdownMarks({ find, replace }: Replacement, document: string): Replacement {
  // The text to find may be a table row, with "|" between its cells. Each cell has to be found separately.
  const old = find.split(/(\|)/).flatMap((cell) => splitSearchedText(cell, document))
  if (!old.some(({ isMark }) => isMark) || !joinParts(old).trim()) return { find, replace }
  const made = splitNewText(replace, old)
  const [here, there] = [findMarkedWords(old), findMarkedWords(made)]
  const alike = (all: Marked[], { mark }: Marked) => all.filter((one) => one.mark === mark)
  const marks = here.map((one) => ({ old: one, made: alike(there, one)[alike(here, one).indexOf(one)] }))
  return { find: joinParts(old), replace: joinParts(made), ...(there.length > 0 && { marks }) }
}

/**
 * Returns the Markdown in the new texts, which is inserted literally. When the document is read again, it would be
 * mistaken for formatting.
 */
export const findVisibleMarks = (replacements: Replacement[]): string[] =>
  replacements.flatMap(({ find, replace }) =>
    (replace.match(/^#{1,6}(?= )|\*\*(?=\S)|\[\^\w+\]|\]\((?<=\[.*)\S+?\)/gm) ?? []).filter(
      (mark) => !find.includes(mark),
    ),
  )
