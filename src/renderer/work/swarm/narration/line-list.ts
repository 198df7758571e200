import type { ActivityKind, ActivityLine, ActivityTone } from '../run-records.ts'

/** A line's kind, and its tone if it has one: "fail/warn". */
export type Look = ActivityKind | `${ActivityKind}/${ActivityTone}`

/** The last lines of a growing list. A line is known by its number in the whole of it. */
export interface LineList {
  add: (at: string | undefined, look: Look, text: string, sub?: string) => number
  /** The line keeps its number and its time. One that has left the list is forgotten. */
  rewrite: (seq: number, look: Look, text: string, sub?: string) => void
  last: () => ActivityLine | undefined
  /** The same list as before while no line has changed. */
  latest: () => ActivityLine[]
}

function lineOf(seq: number, at: string | undefined, look: Look, text: string, sub?: string): ActivityLine {
  const [kind, tone] = look.split('/') as [ActivityKind, ActivityTone?]
  return { kind, text, seq, ...(sub && { sub }), ...(tone && { tone }), ...(at && { at }) }
}

export function createLineList(longest: number): LineList {
  let lines: ActivityLine[] = []
  let latest: ActivityLine[] | null = []
  let next = 0
  return {
    add(at, look, text, sub) {
      if (lines.length >= 2 * longest) lines = lines.slice(-longest)
      lines.push(lineOf(next, at, look, text, sub))
      latest = null
      return next++
    },
    rewrite(seq, look, text, sub) {
      const place = seq - next + lines.length
      const line = lines[place]
      if (!line) return
      lines[place] = lineOf(seq, line.at, look, text, sub)
      latest = null
    },
    last: () => lines.at(-1),
    latest: () => (latest ??= lines.slice(-longest)),
  }
}
