import { plainText, type Run } from './markdown.ts'

/** The mean width of a letter, by the size of its font. */
const LETTER = 0.56
/** Longer words may break, and the letters only get smaller for shorter ones. */
const LONGEST_WORD = 25
const LONG_WORD = 12
const LONG_TEXT = 60
/** A sum such as 1 404,26 € is one word. */
const BETWEEN_WORDS = /\n|(?<!\d)\s+|\s+(?![\d\p{Sc}%])/u
/** These are half as wide as a letter. */
const NARROW = /[\s.,:'’]/g

interface Room {
  width: number
  /** What a cell keeps free on both sides together. */
  margins: number
  size: number
  smallest: number
}

/**
 * Columns as wide as what they hold asks for, all in points. Where it is too much together, the letters get smaller, and
 * then words break.
 */
export function columnsFor(
  rows: Run[][][],
  { width, margins, size, smallest }: Room,
): { widths: number[]; size: number } {
  const count = rows.reduce((most, row) => Math.max(most, row.length), 1)
  const needs = Array.from({ length: count }, (_, column) => {
    let [word, text] = [3, 0]
    for (const row of rows) {
      const words = plainText(row[column] ?? [])
      text = Math.max(text, words.length)
      for (const part of words.split(BETWEEN_WORDS))
        word = Math.max(word, part.length - (part.match(NARROW)?.length ?? 0) / 2)
    }
    // One more, for wide letters.
    return { word: Math.min(word, LONGEST_WORD) + 1, text: Math.min(Math.max(text, word), LONG_TEXT) }
  })
  const total = (numbers: number[]) => numbers.reduce((sum, number) => sum + number, 0)

  const forText = Math.max(width - count * margins, width / 4)
  const letters = total(needs.map(({ word }) => Math.min(word, LONG_WORD)))
  const fitting = Math.max(smallest, Math.min(size, Math.floor((2 * forText) / (letters * LETTER)) / 2))
  const leastFor = (longest: number) => needs.map(({ word }) => margins + Math.min(word, longest) * LETTER * fitting)
  let longest = LONGEST_WORD
  while (longest > 3 && total(leastFor(longest)) > width) longest--
  const least = leastFor(longest)
  const needed = total(least)
  if (needed > width) return { widths: least.map((one) => (one * width) / needed), size: fitting }
  const texts = total(needs.map(({ text }) => text))
  return { widths: needs.map(({ text }, i) => least[i]! + ((width - needed) * text) / texts), size: fitting }
}
