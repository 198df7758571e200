import { around } from '../office/package.ts'
import { hasWords } from './looks.ts'
import { LETTERS, patternFor, searchable } from './matches.ts'
import { GAP } from './pieces.ts'
import type { Paragraph } from './row-matches.ts'

/**
 * Returns the text of a paragraph as users see it, with all matches blanked out. Spaces in parts that no match can
 * contain become gaps.
 */
function textWithoutMatches({ pieces, text, matches }: Paragraph): string {
  const signs = text.split('')
  for (const { from, to } of matches) signs.fill('\0', from, to)
  let at = 0
  const texts = pieces.map(({ text, seen }) => {
    const left = signs.slice(at, at + text.length).join('')
    at += text.length
    return left === GAP ? `${GAP}${seen.replace(/\s+/g, GAP)}${GAP}` : left
  })
  return texts.join('')
}

/**
 * Returns a function that finds text that is there but interrupted, such as a name on two lines of a cover, so that no
 * match can contain it. The function returns the parts of the text.
 */
export function interruptionFinder(paragraphs: Paragraph[]): (find: string) => string[] | undefined {
  // Word stores each text box twice, so this skips the second copy.
  const shown = paragraphs.filter(({ element }) => !around(element, 'Fallback'))
  const document = searchable(shown.map(textWithoutMatches).join(GAP))
  const wordSign = `[${LETTERS}\\p{N}]`
  return (find) => {
    const words = searchable(find).trim().split(/\s+/).map(patternFor)
    if (words.length < 2 || !hasWords(find)) return undefined
    const pattern = new RegExp(`(?<!${wordSign})${words.join(`[\\s${GAP}]+`)}(?!${wordSign})`, 'gu')
    const [found] = Array.from(document.matchAll(pattern), ([text]) => text).filter((text) => text.includes(GAP))
    return found?.split(GAP).flatMap((part) => part.trim() || [])
  }
}
