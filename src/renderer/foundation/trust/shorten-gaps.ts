import { findHiddenCharacters } from '../../../shared/hidden-characters.ts'
import { findLongGaps } from '../../../shared/long-gaps.ts'

/** A piece of text, a count of what was left out between two pieces, or the name of an invisible character. */
export type TextPart = string | { lines: number } | { blanks: number } | { hidden: number } | { character: string }

const characterName = (character: string) =>
  `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`

function describeGap(gap: string, lines: number): TextPart[] {
  const hidden = findHiddenCharacters(gap)
  const blanks = Array.from(gap).length - hidden.length
  return [...(lines ? [{ lines }] : blanks ? [{ blanks }] : []), ...(hidden.length ? [{ hidden: hidden.length }] : [])]
}

/**
 * Prepares text that the user has to make a decision on. Anything after a long gap would be out of view, so each long
 * gap is replaced with its number of lines, or of spaces if it is within a line. Invisible characters, some of which
 * reverse the direction of the text, are replaced with their names.
 */
export function shortenGaps(text: string): TextPart[] {
  const cuts = [
    ...findLongGaps(text).map(({ from, to, lines }) => ({ from, to, told: describeGap(text.slice(from, to), lines) })),
    ...findHiddenCharacters(text).map(({ index, 0: character }) => ({
      from: index,
      to: index + character.length,
      told: [{ character: characterName(character) }],
    })),
  ].sort((a, b) => a.from - b.from || b.to - a.to)
  const parts: TextPart[] = []
  let at = 0
  for (const { from, to, told } of cuts) {
    // This part is inside a gap that has already been removed.
    if (from < at) continue
    if (from > at) parts.push(text.slice(at, from))
    parts.push(...told)
    at = to
  }
  if (at < text.length) parts.push(text.slice(at))
  return parts
}
