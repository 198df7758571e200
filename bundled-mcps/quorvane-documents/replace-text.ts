import type { Element } from '@xmldom/xmldom'
import { allOf, type OfficePackage } from './office-package.ts'

export interface Replacement {
  find: string
  replace: string
}

const TEXT_PARTS = ['header', 'footer', 'footnotes', 'endnotes', 'slide']
/** Stands where something other than text interrupts a paragraph, so that no match reaches across it. */
const GAP = '\uffff'
const INTERRUPTIONS = ['br', 'cr', 'tab', 'drawing', 'pict', 'object', 'fldChar', 'noBreakHyphen', 'fld']

/** Replaces texts in Word documents and presentations, however many differently styled pieces they are stored in. Tells how often each was found. */
export function replaceText(pack: OfficePackage, replacements: Replacement[]): number[] {
  const main = pack.main()
  const parts = [
    main,
    ...pack.relations(main).flatMap(({ type, target }) => (TEXT_PARTS.includes(type) ? [target] : [])),
  ]
  const paragraphs = [...new Set(parts)].flatMap((part) => allOf(pack.xml(part), 'p'))
  return replacements.map((replacement) =>
    paragraphs.reduce((count, paragraph) => count + replaceIn(paragraph, replacement), 0),
  )
}

/** Paragraphs stand in each other where a text box does. */
function paragraphOf(element: Element): unknown {
  let parent = element.parentNode
  while (parent && (parent as Element).localName !== 'p') parent = parent.parentNode
  return parent
}

function replaceIn(paragraph: Element, { find, replace }: Replacement): number {
  const pieces = allOf(paragraph, '*')
    .filter(({ localName }) => localName === 't' || INTERRUPTIONS.includes(localName!))
    .filter((element) => paragraphOf(element) === paragraph)
    .map((element) => ({ element, text: element.localName === 't' ? (element.textContent ?? '') : GAP }))
  const whole = pieces.map(({ text }) => text).join('')
  const found: number[] = []
  for (let at = whole.indexOf(find); at >= 0; at = whole.indexOf(find, at + find.length)) found.push(at)
  // From the end, so that the places before stay where they are.
  for (const from of found.reverse()) {
    const to = from + find.length
    let start = 0
    for (const piece of pieces) {
      const end = start + piece.text.length
      const [first, last] = [Math.max(from, start), Math.min(to, end)]
      if (first < last) {
        const added = first === from ? replace : ''
        piece.text = piece.text.slice(0, first - start) + added + piece.text.slice(last - start)
        piece.element.textContent = piece.text
        piece.element.setAttributeNS('http://www.w3.org/XML/1998/namespace', 'xml:space', 'preserve')
      }
      start = end
    }
  }
  return found.length
}
