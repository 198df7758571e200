/** A piece of a text, or the gap that was closed between two of them. */
export type TextPart = string | { lines: number } | { blanks: number }

/** What nobody sees on a screen; the blank of Braille takes room, and is a sign by its name. */
const GAP = /[\s\u2800\p{Default_Ignorable_Code_Point}]+/gu

const MOST_EMPTY_LINES = 2
/** A deep indentation is still none. */
const MOST_BLANKS = 120

/**
 * A text by which somebody decides. What stands behind a long gap would be out of sight, so long ones are taken out and
 * counted: lines where there are any, and blanks otherwise.
 */
export function closeGaps(text: string): TextPart[] {
  const parts: TextPart[] = []
  let from = 0
  for (const { 0: gap, index } of text.matchAll(GAP)) {
    const lines = gap.split(/\r\n|[\n\v\f\r\u0085\u2028\u2029]/).length - 2
    const isLong = lines > MOST_EMPTY_LINES || gap.length - Math.max(0, lines) > MOST_BLANKS
    if (!isLong) continue
    if (index > from) parts.push(text.slice(from, index))
    parts.push(lines > MOST_EMPTY_LINES ? { lines } : { blanks: gap.length })
    from = index + gap.length
  }
  if (from < text.length) parts.push(text.slice(from))
  return parts
}
