/** What a tool changed in a file, as pages read it. */
export interface FileDiff {
  path: string
  /** What was there before: a text, nothing, or something that is no text. */
  before: 'file' | 'none' | 'unreadable'
  added: number
  removed: number
  unified: string
}

interface Line {
  sign: ' ' | '-' | '+'
  text: string
}

const CONTEXT = 3

export function fileDiff(path: string, before: FileDiff['before'], old: string, fresh: string): FileDiff {
  const lines = compare(linesOf(old), linesOf(fresh))
  const count = (sign: Line['sign']) => lines.filter((line) => line.sign === sign).length
  const head = `--- ${before === 'none' ? '/dev/null' : path}\n+++ ${path}\n`
  return { path, before, added: count('+'), removed: count('-'), unified: head + hunksOf(lines) }
}

/** Each line with its break; the last one may have none. */
const linesOf = (text: string) => text.match(/[^\n]*\n|[^\n]+$/g) ?? []

const marked = (sign: Line['sign'], texts: readonly string[]): Line[] => texts.map((text) => ({ sign, text }))

function compare(old: string[], fresh: string[]): Line[] {
  let [start, end] = [0, 0]
  const shortest = Math.min(old.length, fresh.length)
  while (start < shortest && old[start] === fresh[start]) start++
  while (end < shortest - start && old.at(-1 - end) === fresh.at(-1 - end)) end++
  return [
    ...marked(' ', old.slice(0, start)),
    ...shortestWay(old.slice(start, old.length - end), fresh.slice(start, fresh.length - end)),
    ...marked(' ', old.slice(old.length - end)),
  ]
}

/** The fewest lines to take away and to add, found by Myers' way through the two texts. */
function shortestWay(old: string[], fresh: string[]): Line[] {
  const rewritten = [...marked('-', old), ...marked('+', fresh)]
  if (!old.length || !fresh.length) return rewritten
  // How far each diagonal has come in the old text; the one in the middle is where both texts begin.
  const reached = new Int32Array(2 * MIDDLE + 1)
  const trace: Int32Array[] = []
  for (let steps = 0; steps < MIDDLE; steps++) {
    trace.push(reached.slice(MIDDLE - steps - 1, MIDDLE + steps + 2))
    for (let diagonal = -steps; diagonal <= steps; diagonal += 2) {
      const place = MIDDLE + diagonal
      let at = isAddition(reached, place, diagonal, steps) ? reached[place + 1]! : reached[place - 1]! + 1
      while (at < old.length && at - diagonal < fresh.length && old[at] === fresh[at - diagonal]) at++
      reached[place] = at
      if (at >= old.length && at - diagonal >= fresh.length) return walkBack(trace, old, fresh)
    }
  }
  return rewritten
}

/** Beyond so many differences a file counts as rewritten: finding what stayed would take too long. */
const MIDDLE = 2000

const isAddition = (reached: Int32Array, place: number, diagonal: number, steps: number) =>
  diagonal === -steps || (diagonal !== steps && reached[place - 1]! < reached[place + 1]!)

function walkBack(trace: Int32Array[], old: string[], fresh: string[]): Line[] {
  const lines: Line[] = []
  let [inOld, inFresh] = [old.length, fresh.length]
  for (let steps = trace.length - 1; steps >= 0; steps--) {
    const reached = trace[steps]!
    const diagonal = inOld - inFresh
    const place = steps + 1 + diagonal
    const isAdded = isAddition(reached, place, diagonal, steps)
    const fromOld = reached[isAdded ? place + 1 : place - 1]!
    const fromFresh = fromOld - diagonal + (isAdded ? -1 : 1)
    while (inOld > fromOld && inFresh > fromFresh && inOld > 0 && inFresh > 0) {
      lines.push({ sign: ' ', text: old[--inOld]! })
      inFresh--
    }
    if (steps === 0) break
    lines.push(isAdded ? { sign: '+', text: fresh[--inFresh]! } : { sign: '-', text: old[--inOld]! })
  }
  return lines.reverse()
}

function hunksOf(lines: readonly Line[]): string {
  let text = ''
  let [oldLine, newLine] = [1, 1]
  for (let at = 0; at < lines.length; ) {
    const next = lines.findIndex(({ sign }, i) => i >= at && sign !== ' ')
    if (next < 0) break
    const start = Math.max(at, next - CONTEXT)
    oldLine += start - at
    newLine += start - at
    // Changes that are closer than their surroundings share a hunk.
    let last = next
    for (let i = next; i < lines.length && i - last <= 2 * CONTEXT; i++) if (lines[i]!.sign !== ' ') last = i
    const hunk = lines.slice(start, last + 1 + CONTEXT)
    const inOld = hunk.filter(({ sign }) => sign !== '+').length
    const inNew = hunk.filter(({ sign }) => sign !== '-').length
    // An empty side counts from the line before it.
    const range = (from: number, length: number) => `${length ? from : from - 1},${length}`
    text += `@@ -${range(oldLine, inOld)} +${range(newLine, inNew)} @@\n`
    for (const line of hunk)
      text += `${line.sign}${line.text}${line.text.endsWith('\n') ? '' : '\n\\ No newline at end of file\n'}`
    oldLine += inOld
    newLine += inNew
    at = start + hunk.length
  }
  return text
}
