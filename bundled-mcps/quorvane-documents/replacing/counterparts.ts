import { matchesOf, withPlainBlanks } from './matches.ts'

/** What tells which new words stand for the old ones, and what comes of it. */
export interface Counterparts {
  /** All that is to be replaced, and with what. */
  terms: Map<string, string>
  /** Of these, what was of use. */
  replaced: Set<string>
  /** What was bold, a link or the like, and is plain now. */
  lost: Set<string>
}

/** Finds where a piece of the old text stands in the new one, as far as that is sure. */
export function counterpartFinder(old: string, made: string, { terms, replaced }: Counterparts) {
  const words = wordsIn(old)
  const twins = twinsOf(words, wordsIn(made))
  /** Also with the endings that many languages give to a word, but not in longer ones. */
  const placesIn = (text: string, find: string) =>
    matchesOf(text, { find, replace: find }, new Map())
      .map(({ from, word = find }) => ({ from, to: from + word.length, isIt: word.startsWith(find) }))
      .filter(({ from, to, isIt }) => isIt && to - from <= (find.length * 4) / 3)

  return (from: number, to: number): { from: number; to: number } | undefined => {
    const own = withPlainBlanks(old.slice(from, to)).trim()
    const term = withPlainBlanks(terms.get(own) ?? '')
    const [here, there] = term ? [placesIn(old, own), placesIn(made, term)] : [[], []]
    const given = here.length === there.length && there[here.findIndex((one) => one.to > from)]
    if (given) {
      replaced.add(own)
      return given
    }
    // The 2 of m2 goes with the word around it.
    const around = words.findIndex((word) => word.from <= from && word.to >= to)
    if (twins[around]) {
      const way = twins[around].from - words[around]!.from
      return { from: from + way, to: to + way }
    }
    // Its first and its last word tell, or else those beside it.
    const first = words.findIndex((word) => word.from >= from && word.to > from)
    const last = words.findLastIndex((word) => word.to <= to && word.from < to)
    const begin = twins[first]?.from ?? twins[first - 1]?.to
    const end = twins[last]?.to ?? twins[last + 1]?.from
    if (first > last || begin === undefined || end === undefined) return undefined
    const found = made.slice(begin, end)
    const start = begin + found.length - found.trimStart().length
    return found.trim() ? { from: start, to: start + found.trim().length } : undefined
  }
}

interface Word {
  word: string
  from: number
  to: number
}

const SEGMENTS = new Intl.Segmenter(undefined, { granularity: 'word' })

/** Words and signs, between the two ends of the text. Each language has quotation marks of its own. */
function wordsIn(text: string): Word[] {
  const words = Array.from(SEGMENTS.segment(text), ({ segment, index }) => ({
    word: segment.normalize('NFKC').replace(/[“”„«»「」]/, '"'),
    from: index,
    to: index + segment.length,
  }))
  const [start, end] = [0, text.length].map((at) => ({ word: at === 0 ? '\nstart' : '\nend', from: at, to: at }))
  return [start!, ...words.filter(({ word }) => word.trim()), end!]
}

/** For each old word the same one in the new text, if that has it as often. */
function twinsOf(old: Word[], made: Word[]): (Word | undefined)[] {
  const [here, there] = [old, made].map((words) => {
    const byWord = new Map(words.map(({ word }) => [word, [] as Word[]]))
    for (const one of words) byWord.get(one.word)!.push(one)
    return byWord
  })
  const twins = new Map<Word, Word>()
  for (const [word, same] of here!) {
    const others = there!.get(word)
    if (others?.length === same.length) for (const [i, one] of same.entries()) twins.set(one, others[i]!)
  }
  return old.map((one) => twins.get(one))
}
