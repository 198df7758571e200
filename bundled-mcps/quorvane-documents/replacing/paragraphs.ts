import type { Element } from '@xmldom/xmldom'
import { findFieldResults } from '../office/data-fields.ts'
import { findDescendants, type OfficePackage } from '../office/package.ts'
import { createLinkFinder, type Link } from './find-links.ts'
import type { Match } from './matches.ts'
import { splitParagraph, type TextPiece } from './pieces.ts'

/** Fields that are recalculated whenever the document is shown, so a replacement would never be visible. */
const RECALCULATED_FIELD = /^\s*(DATE|TIME|PAGE|NUMPAGES|SECTION|SECTIONPAGES|FILENAME)\b/i

export interface Paragraph {
  element: Element
  pieces: TextPiece[]
  /** The text that can be replaced, with a `GAP_CHARACTER` for everything else. */
  text: string
  /** The text that users see, even if it can't be replaced. */
  seen: string
  links: Link[]
  /** Where the text contains a text to replace. */
  matches: Match[]
}

/** Returns the paragraphs in the given parts, without any matches yet. */
export function readParagraphs(pack: OfficePackage, parts: string[]): Paragraph[] {
  const recalculated = findFieldResults(pack, parts, RECALCULATED_FIELD)
  const findLinks = createLinkFinder(pack, parts)
  return parts
    .flatMap((part) => findDescendants(pack.parsedPart(part), 'p'))
    .map((element) => {
      const pieces = splitParagraph(element, recalculated)
      const join = (name: 'text' | 'seen') => pieces.map((piece) => piece[name]).join('')
      return { element, pieces, text: join('text'), seen: join('seen'), links: findLinks(pieces), matches: [] }
    })
}
