import { hasWords } from './formatting.ts'
import { escapeRegExp, SPACED_SCRIPTS, toSearchableText } from './matches.ts'
import { GAP_CHARACTER, isSecondCopy } from './pieces.ts'
import type { Paragraph } from './row-matches.ts'

/**
 * Returns the text of a paragraph as users see it, with all matches blanked out. In parts that no match can contain,
 * spaces are replaced with `GAP_CHARACTER`.
 */
function textWithoutMatches({ pieces, text, matches }: Paragraph): string {
  const signs = text.split('')
  for (const { from, to } of matches) signs.fill('\0', from, to)
  let at = 0
  const texts = pieces.map(({ text, seen }) => {
    const left = signs.slice(at, at + text.length).join('')
    at += text.length
    return left === GAP_CHARACTER ? `${GAP_CHARACTER}${seen.replace(/\s+/g, GAP_CHARACTER)}${GAP_CHARACTER}` : left
  })
  return texts.join('')
}

/**
 * Returns a function that finds text that no match can contain because something interrupts it, such as a line break in
 * a name on a cover. The function returns the parts between the interruptions.
 */
export function createInterruptedTextFinder(paragraphs: Paragraph[]): (find: string) => string[] | undefined {
  const shown = paragraphs.filter(({ element }) => !isSecondCopy(element))
  const document = toSearchableText(shown.map(textWithoutMatches).join(GAP_CHARACTER))
  const wordSign = `[${SPACED_SCRIPTS}\\p{N}]`
  return (find) => {
    const words = toSearchableText(find).trim().split(/\s+/).map(escapeRegExp)
    if (words.length < 2 || !hasWords(find)) return undefined
    const pattern = new RegExp(`(?<!${wordSign})${words.join(`[\\s${GAP_CHARACTER}]+`)}(?!${wordSign})`, 'gu')
    const [found] = Array.from(document.matchAll(pattern), ([text]) => text).filter((text) =>
      text.includes(GAP_CHARACTER),
    )
    return found?.split(GAP_CHARACTER).flatMap((part) => part.trim() || [])
  }
}
