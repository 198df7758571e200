import { type Fence, fenceAfter, fenceRawHtml, hasRawHtml } from './raw-html'

/**
 * A part of a text that can be parsed without the rest of it. Lists and tables come in pieces, each with some of their
 * items or rows, so that a long one that is still being written is not parsed as a whole again. Of `code` the first
 * line tells the language.
 */
export interface Block {
  kind: 'text' | 'note' | 'code' | 'list' | 'table'
  pieces: readonly string[]
}

/** What other blocks refer to by its label: the target of a link, or a note. */
export interface Reference {
  label: string
  line: string
}

/** The last item of a list: the sign after or in place of its number, and how far its content is indented. */
interface Item {
  sign: string
  indent: number
}

interface Draft {
  groups: (readonly Block[])[]
  references: readonly Reference[]
  fence: Fence | null
  isMath: boolean
  /** The block to which the next line may belong, and whether a blank line came last. */
  open: { kind: Block['kind']; pieces: string[]; gap: boolean; item?: Item } | null
}

/** A text that has been read, and from where on it goes on when it grows. */
export interface Reading {
  text: string
  /** The blocks in groups of a fixed size, so that a view has to look at the last group only. */
  groups: readonly (readonly Block[])[]
  references: readonly Reference[]
  /** Whether the last block is not finished. */
  isOpen: boolean
  draft: Draft
  lastLine: number
}

const GROUP = 16
const ROWS = 16

const RULE = /^ {0,3}(?:(?:\*[ \t]*){3,}|(?:-[ \t]*){3,}|(?:_[ \t]*){3,})$/
const UNDERLINE = /^(?:-+|=+)[ \t]*$/
const HEADING = /^#{1,6}(?:[ \t]|$)/
const NOTE = /^\[\^[^\]]+\]:/
const REFERENCE = /^ {0,3}\[([^\]]+)\]:(.*)$/
const DELIMITERS = /^\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?[ \t]*$/
const MATH = /^\$\$[^$]*$/
/** What ends a paragraph without a blank line before it. */
const INTERRUPTION = /^ {0,3}(?:#{1,6}(?:[ \t]|$)|>|[-*+][ \t]+\S|1[.)][ \t]+\S|\[\^[^\]]+\]:|\$\$[^$]*$)/
const ITEM = /^( {0,3}(?:[-*+]|\d{1,9}[.)]))(?:( {1,4})(?=\S)|[ \t]|$)/

function readItem(line: string): Item | undefined {
  const [, mark, gap = ' '] = RULE.test(line) ? [] : (ITEM.exec(line) ?? [])
  return mark ? { sign: mark.at(-1)!, indent: mark.length + gap.length } : undefined
}

const indentOf = (line: string) => /^[ \t]*/.exec(line)![0].replaceAll('\t', '    ').length

const cells = (row: string) =>
  row
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/).length

export const lastLineOf = (text: string) => text.slice(text.lastIndexOf('\n') + 1)

const isTableHead = (head: string, line: string) =>
  head.includes('|') && !head.startsWith('>') && DELIMITERS.test(line) && cells(head) === cells(line)

function push(draft: Draft, block: Block) {
  const last = draft.groups.at(-1)
  if (last && last.length < GROUP) draft.groups[draft.groups.length - 1] = [...last, block]
  else draft.groups.push([block])
}

function finish(draft: Draft) {
  if (draft.open) push(draft, { kind: draft.open.kind, pieces: draft.open.pieces })
  draft.open = null
}

function begin(draft: Draft, kind: Block['kind'], line: string, item?: Item) {
  finish(draft)
  draft.open = { kind, pieces: [line], gap: false, item }
}

function goOn(open: NonNullable<Draft['open']>, line: string, gap = false) {
  open.pieces[open.pieces.length - 1] += `\n${line}`
  open.gap = gap
}

/** The line above turned out to be the head of a table. */
function beginTable(draft: Draft, text: string, delimiters: string) {
  const head = lastLineOf(text)
  draft.open = head === text ? null : { kind: 'text', pieces: [text.slice(0, -head.length - 1)], gap: false }
  begin(draft, 'table', `${head}\n${delimiters}`)
}

/** Each piece of a table has its head, so that it is a table by itself. */
function addRow({ pieces }: NonNullable<Draft['open']>, line: string) {
  const [head, delimiters, ...rows] = pieces.at(-1)!.split('\n')
  if (rows.length === ROWS) pieces.push(`${head}\n${delimiters}\n${line}`)
  else pieces[pieces.length - 1] += `\n${line}`
}

/** Whether a line that is not blank belongs to the open block. */
function belongs({ kind, pieces, gap, item }: NonNullable<Draft['open']>, line: string) {
  const isQuote = pieces[0]!.startsWith('>')
  const isInItem = item !== undefined && indentOf(line) >= item.indent
  if (item && (isInItem || gap || readItem(line))) return isInItem
  if (gap) return /^[ \t]/.test(line)
  if (INTERRUPTION.test(line)) return isQuote && line.startsWith('>')
  return !RULE.test(line) || (kind === 'text' && UNDERLINE.test(line) && !isQuote)
}

function addTextLine(draft: Draft, line: string) {
  const { open } = draft
  const item = readItem(line)
  if (!line.trim()) {
    // An indented line after a blank one can still belong to these.
    if (open && (open.kind === 'list' || open.kind === 'note' || /^[ \t]/.test(open.pieces[0]!))) goOn(open, line, true)
    else finish(draft)
  } else if (open?.item && item?.sign === open.item.sign && indentOf(line) < open.item.indent) {
    open.pieces.push(line)
    open.gap = false
    open.item = item
  } else if (open?.kind === 'text' && isTableHead(lastLineOf(open.pieces[0]!), line)) {
    beginTable(draft, open.pieces[0]!, line)
  } else if (open && belongs(open, line)) {
    if (open.kind === 'table') addRow(open, line)
    else goOn(open, line)
    // It makes a heading of the lines above.
    if (open.kind === 'text' && UNDERLINE.test(line) && !open.pieces[0]!.startsWith('>')) finish(draft)
  } else {
    begin(draft, NOTE.test(line) ? 'note' : item ? 'list' : 'text', line, item)
    draft.isMath = MATH.test(line)
    if (HEADING.test(line) || RULE.test(line)) finish(draft)
  }
}

function addLine(draft: Draft, line: string) {
  const { open, fence } = draft
  draft.fence = fenceAfter(line, fence)
  if (fence && open) {
    if (open.kind !== 'code' || draft.fence) goOn(open, line)
    else finish(draft)
  } else if (draft.isMath && open) {
    goOn(open, line)
    draft.isMath = !/^ {0,3}\$\$+[ \t]*$/.test(line)
    if (!draft.isMath) finish(draft)
  } else if (draft.fence && /^[`~]/.test(line)) begin(draft, 'code', line)
  else {
    const [, label, target] = REFERENCE.exec(line) ?? []
    // The first one of a name counts.
    if (label && target?.trim() && !draft.references.some((known) => known.label === label))
      draft.references = [...draft.references, { label, line: label.startsWith('^') ? `[${label}]: .` : line }]
    addTextLine(draft, line)
  }
}

function addText(draft: Draft, text: string) {
  for (const line of fenceRawHtml(text, draft.fence).split('\n')) addLine(draft, line)
}

const copy = (draft: Draft): Draft => ({
  ...draft,
  groups: [...draft.groups],
  open: draft.open && { ...draft.open, pieces: [...draft.open.pieces] },
})

const nothing: Draft = { groups: [], references: [], fence: null, isMath: false, open: null }

/** Reads a text. When it begins with the one that was read before, only what is new is looked at. */
export function readBlocks(text: string, before?: Reading): Reading {
  const grows = before !== undefined && text.startsWith(before.text)
  const draft = copy(grows ? before.draft : nothing)
  const newLines = grows ? before.lastLine : 0
  const lastLine = text.lastIndexOf('\n') + 1
  if (lastLine > newLines) addText(draft, text.slice(newLines, lastLine - 1))

  const shown = copy(draft)
  const last = text.slice(lastLine)
  // It may end in the middle of a code span, and what looks like HTML be code.
  if (hasRawHtml(last) && !hasRawHtml(`${last}\``)) addLine(shown, last)
  else if (last) addText(shown, last)
  const isOpen = shown.open ? !shown.open.gap : last !== ''
  finish(shown)
  return { text, groups: shown.groups, references: shown.references, isOpen, draft, lastLine }
}
