import type { Construct, State } from 'micromark-util-types'
import { characterOf, ownRule, syntaxOf } from '../../../shared/parser-rules.ts'

const DOLLAR = 36
const SPACE = 32

/** No formula begins with what ends a phrase or bold words. */
export const AFTER_PRICE = /^[ \t]*[*).,:;\]·–—،、。，：；）]/

/** Nor with a blank and words: "echo $$ prints its number, as does job.$$" */
export const BEGINS_WITH_WORDS = /^\$+ \p{Ll}{2,} \p{Ll}{2,}/u

/** The last dollars of a paragraph, at the beginning of a line that goes on. */
const OPEN_FORMULA = /(?:^|\n)[ \t]*\$\$[ \t]*[^$\s][^$]*$/

/** Dollars, by what comes after them and some blanks. */
const dollarsBefore = (isRight: (next: string) => boolean): Construct => ({
  tokenize(effects, ok, nok) {
    const rest: State = (code) => {
      if (code === DOLLAR || code === SPACE) {
        effects.consume(code)
        return rest
      }
      effects.exit('data')
      return code === null || isRight(characterOf(code)) ? ok(code) : nok(code)
    }
    return (code) => {
      effects.enter('data')
      return rest(code)
    }
  },
})

const words = dollarsBefore((next) => next !== '')

/**
 * Dollars that begin a formula of several lines stand alone, and end none that has begun beside them. Those of
 * "$$ = not cheap" would take all that follows.
 */
const formulaLines: Construct = {
  concrete: true,
  tokenize(effects, ok, nok) {
    const paragraph = this.interrupt && this.events.findLast(([, { type }]) => type === 'content')?.[1]
    if (paragraph && OPEN_FORMULA.test(this.sliceSerialize({ start: paragraph.start, end: this.now() }))) return nok
    const { tokenize } = ownRule(this, 'flow', DOLLAR, 'mathFlow')
    return effects.check(words, nok, tokenize.call(this, effects, ok, nok))
  },
}

/** How dear a place is: "Luca ($$), Marie ($$$)", also at the end of a line. */
export const priceClasses = syntaxOf({
  flow: { [DOLLAR]: formulaLines },
  text: {
    [DOLLAR]: { ...dollarsBefore((next) => !next || AFTER_PRICE.test(next)), previous: (code) => code !== DOLLAR },
  },
  disable: { null: ['mathFlow'] },
})
