/** What shows nothing on a screen. The blank of Braille takes room, and is a sign by its name. */
const GAP = /[\s\u2800\p{Cc}\p{Default_Ignorable_Code_Point}]+/gu

const MOST_EMPTY_LINES = 2
/** A deep indentation is still none. */
const MOST_BLANKS = 120

interface LongGap {
  from: number
  to: number
  /** The empty lines in it, where it is long for having so many. */
  lines: number
}

/** The gaps of a text that are so long that somebody who reads it would not look for what stands behind them. */
export function longGapsIn(text: string): LongGap[] {
  return [...text.matchAll(GAP)].flatMap(({ 0: gap, index }) => {
    const lines = gap.split(/\r\n|[\n\v\f\r\u0085\u2028\u2029]/).length - 2
    const isLong = lines > MOST_EMPTY_LINES || gap.length - Math.max(0, lines) > MOST_BLANKS
    return isLong ? [{ from: index, to: index + gap.length, lines: lines > MOST_EMPTY_LINES ? lines : 0 }] : []
  })
}

/** For a text that somebody else has written and the person is to send. */
export function withoutLongGaps(text: string): string {
  let [short, from] = ['', 0]
  for (const gap of longGapsIn(text)) {
    short += text.slice(from, gap.from) + (gap.lines ? '\n\n' : ' ')
    from = gap.to
  }
  return short + text.slice(from)
}
