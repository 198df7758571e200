import type { Element } from '@xmldom/xmldom'
import { allOf, type OfficePackage, withoutControls } from './office-package.ts'

export interface Replacement {
  find: string
  replace: string
}

const XML = 'http://www.w3.org/XML/1998/namespace'

interface Match extends Replacement {
  from: number
  to: number
}

const TEXT_PARTS = ['header', 'footer', 'footnotes', 'endnotes', 'slide']
/** Stands where something other than text interrupts a paragraph, so that no match reaches across it. */
const GAP = '\uffff'
const INTERRUPTIONS = ['br', 'cr', 'tab', 'drawing', 'pict', 'object', 'fldChar', 'noBreakHyphen', 'fld']

/**
 * Replaces texts in Word documents and presentations, however many differently styled pieces they are stored in. All are
 * found in the text as it was, so that two can change places. Of one inside another the longer counts. Gives how many
 * changes were made.
 */
export function replaceText(pack: OfficePackage, replacements: Replacement[]): { changes: number; remarks: string[] } {
  const wanted = new Map<string, string>()
  for (const { find, replace } of replacements) {
    const other = wanted.get(find)
    if (other !== undefined && other !== replace)
      throw new Error(`Nothing was changed: "${find}" is to become both "${other}" and "${replace}".`)
    wanted.set(find, replace)
  }
  const main = pack.main()
  const parts = [
    main,
    ...pack.relations(main).flatMap(({ type, target }) => (TEXT_PARTS.includes(type) ? [target] : [])),
  ]
  const found = new Set<string>()
  const replaced = new Set<string>()
  let changes = 0
  for (const paragraph of [...new Set(parts)].flatMap((part) => allOf(pack.xml(part), 'p'))) {
    const pieces = piecesOf(paragraph)
    const text = pieces.map((piece) => piece.text).join('')
    const all = [...wanted].flatMap(([find, replace]) => matchesOf(text, find, replace))
    if (all.length === 0) continue
    const matches = longestOf(all)
    replaceIn(pieces, matches)
    // Word keeps a text box twice, the second time for old programs.
    if (isInside(paragraph, 'Fallback')) continue
    changes += matches.length
    for (const { find } of all) found.add(find)
    for (const { find } of matches) replaced.add(find)
  }
  const quoted = (finds: string[]) => finds.map((find) => `"${find}"`)
  const missing = [...wanted.keys()].filter((find) => !found.has(find))
  if (missing.length > 0) throw new Error(`Nothing was changed: ${quoted(missing).join(', ')} was not found.`)
  const covered = quoted([...found].filter((find) => !replaced.has(find)))
  const remark = `${covered.join(', ')} stood only inside of longer texts that were replaced.`
  return { changes, remarks: covered.length > 0 ? [remark] : [] }
}

function isInside(element: Element, name: string): boolean {
  for (let parent = element.parentNode; parent; parent = parent.parentNode) if (parent.localName === name) return true
  return false
}

interface Piece {
  element: Element
  text: string
}

/** Paragraphs stand in each other where a text box does. */
function piecesOf(paragraph: Element): Piece[] {
  const paragraphOf = (element: Element) => {
    let parent = element.parentNode
    while (parent && parent.localName !== 'p') parent = parent.parentNode
    return parent
  }
  return allOf(paragraph, '*')
    .filter(({ localName }) => localName === 't' || INTERRUPTIONS.includes(localName!))
    .filter((element) => paragraphOf(element) === paragraph)
    .map((element) => ({ element, text: element.localName === 't' ? (element.textContent ?? '') : GAP }))
}

function matchesOf(text: string, find: string, replace: string): Match[] {
  const matches: Match[] = []
  if (find.includes(GAP)) return matches
  for (let from = text.indexOf(find); from >= 0; from = text.indexOf(find, from + find.length))
    matches.push({ find, replace, from, to: from + find.length })
  return matches
}

function longestOf(matches: Match[]): Match[] {
  const kept: Match[] = []
  for (const match of matches.sort((a, b) => a.from - b.from || b.to - a.to)) {
    const last = kept.at(-1)
    if (!last || match.from >= last.to) kept.push(match)
    else if (match.to > last.to)
      throw new Error(
        `Nothing was changed: "${last.find}" and "${match.find}" overlap in the text. Give what stands there as one text to find.`,
      )
  }
  return kept
}

/** What stands in the place of a match gets the look of its first piece. */
function replaceIn(pieces: Piece[], matches: Match[]): void {
  let start = 0
  for (const { element, text } of pieces) {
    const end = start + text.length
    let changed = ''
    let at = start
    for (const { from, to, replace } of matches) {
      if (from >= end || to <= start) continue
      if (from >= start) changed += text.slice(at - start, from - start) + withoutControls(replace)
      at = Math.min(to, end)
    }
    if (at > start || changed) {
      element.textContent = changed + text.slice(at - start)
      // Slides keep all blanks, and know no such attribute.
      if (element.namespaceURI?.includes('wordprocessingml')) element.setAttributeNS(XML, 'xml:space', 'preserve')
    }
    start = end
  }
}
