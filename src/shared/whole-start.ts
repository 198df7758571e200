import { parsedJson } from './parsed-json.ts'

/** Where a text may end: after a member of the whole, or after an item of a list that is the whole or a member of it. */
const MAY_END = /^\]?\}?$/

/**
 * What a JSON text holds up to the place where it breaks off or makes no sense: only members and items that are whole.
 * Undefined when there is none.
 */
export function wholeStart(text: string): unknown {
  const ends: { at: number; closers: string }[] = []
  let closers = ''
  let isInText = false
  for (let at = 0; at < text.length; at++) {
    const letter = text[at]!
    if (isInText) {
      if (letter === '\\') at++
      else isInText = letter !== '"'
    } else if (letter === '"') isInText = true
    else if (letter === '{' || letter === '[') closers = (letter === '{' ? '}' : ']') + closers
    else if (letter === '}' || letter === ']') {
      closers = closers.slice(1)
      if (MAY_END.test(closers)) ends.push({ at: at + 1, closers })
    } else if (letter === ',' && MAY_END.test(closers)) ends.push({ at, closers })
  }

  // Up to the fault every end gives a value, and none after it.
  let found: unknown
  let [from, to] = [0, ends.length]
  while (from < to) {
    const middle = (from + to) >> 1
    const { at, closers } = ends[middle]!
    const value = parsedJson(text.slice(0, at) + closers)
    if (value === undefined) to = middle
    else [found, from] = [value, middle + 1]
  }
  return found
}
