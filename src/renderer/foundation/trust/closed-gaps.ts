import { hiddenCharactersIn } from '../../../shared/hidden-characters.ts'
import { longGapsIn } from '../../../shared/long-gaps.ts'

/** A piece of a text, what was left out between two of them, or a character that nobody would see there. */
export type TextPart = string | { lines: number } | { blanks: number } | { hidden: number } | { character: string }

const nameOf = (character: string) => `U+${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`

function toldOfGap(gap: string, lines: number): TextPart[] {
  const hidden = hiddenCharactersIn(gap)
  const blanks = Array.from(gap).length - hidden.length
  return [...(lines ? [{ lines }] : blanks ? [{ blanks }] : []), ...(hidden.length ? [{ hidden: hidden.length }] : [])]
}

/**
 * A text by which somebody decides. What stands behind a long gap would be out of sight, so long ones are taken out and
 * counted: lines where there are any, and blanks otherwise. Characters that nobody sees, some of which turn a text
 * round, are given by their names.
 */
export function closeGaps(text: string): TextPart[] {
  const cuts = [
    ...longGapsIn(text).map(({ from, to, lines }) => ({ from, to, told: toldOfGap(text.slice(from, to), lines) })),
    ...hiddenCharactersIn(text).map(({ index, 0: character }) => ({
      from: index,
      to: index + character.length,
      told: [{ character: nameOf(character) }],
    })),
  ].sort((a, b) => a.from - b.from || b.to - a.to)
  const parts: TextPart[] = []
  let at = 0
  for (const { from, to, told } of cuts) {
    // It lies in a gap.
    if (from < at) continue
    if (from > at) parts.push(text.slice(at, from))
    parts.push(...told)
    at = to
  }
  if (at < text.length) parts.push(text.slice(at))
  return parts
}

/** Whether a text shows all that it is, as it stands. */
export const isPlain = (text: string) => closeGaps(text).every((part) => part === text)
