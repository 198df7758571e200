import { around } from '../office/package.ts'
import { hasWords } from './looks.ts'
import { LETTERS, patternFor, searchable } from './matches.ts'
import { GAP } from './pieces.ts'
import type { Paragraph } from './row-matches.ts'

/** Returns what users see of a paragraph, except the matches. Every space that no match can contain becomes a gap. */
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
 * Returns a function that finds a text where no match can reach it, such as a name on two lines of a cover. It returns
 * the parts of the text.
 */
export function interruptionFinder(paragraphs: Paragraph[]): (find: string) => string[] | undefined {
  // Word stores each text box twice.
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
