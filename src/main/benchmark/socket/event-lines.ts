import { isRecord } from '../../../shared/is-record.ts'
import { parsedJson } from '../../../shared/parsed-json.ts'

interface EventLine {
  /** Nothing for a line that holds no record. */
  event: Record<string, unknown> | null
  /** How many bytes lie before what follows the line. */
  end: number
}

const NEW_LINE = 0x0a

/** The whole lines of a piece of an engine's log that hold something. */
export function eventLines(piece: Buffer): { lines: EventLine[]; length: number } {
  const lines: EventLine[] = []
  let start = 0
  for (let at = piece.indexOf(NEW_LINE); at !== -1; at = piece.indexOf(NEW_LINE, start)) {
    const text = piece.toString('utf8', start, at)
    start = at + 1
    if (!text.trim()) continue
    const event = parsedJson(text)
    lines.push({ event: isRecord(event) ? event : null, end: start })
  }
  return { lines, length: start }
}
