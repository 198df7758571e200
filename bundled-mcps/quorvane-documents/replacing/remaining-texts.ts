import { hasWords } from './formatting.ts'
import {
  escapeRegExp,
  findMatches,
  isPartOfWord,
  type Replacement,
  SPACED_SCRIPTS,
  toSearchableText,
} from './matches.ts'
import type { Paragraph } from './paragraphs.ts'
import { GAP_CHARACTER, isSecondCopy } from './pieces.ts'
import { describeUnreachableTexts, quoteTexts, type ReplacementReport } from './report.ts'

/**
 * Reports where texts remain that should have been replaced, and why. `unreachable` is text that users see, but that we
 * can't change.
 */
export function reportRemainingTexts(
  paragraphs: Paragraph[],
  replacements: Replacement[],
  unreachable: string[],
  report: ReplacementReport,
): void {
  const { obstacles, changes, found, replaced, containers, inAddresses } = report
  const missing = replacements
    .map(({ find }) => find)
    .filter((find) => !found.has(find) && !(changes > 0 && inAddresses.has(find)))
  const findInterrupted = createInterruptedTextFinder(paragraphs)
  const quoteWithContainer = (find: string) => `"${find}" (as in "${containers.get(find)}")`
  const isSeen = (find: string) =>
    paragraphs.some(({ seen }) => toSearchableText(seen, find).includes(find)) || findInterrupted(find) !== undefined

  const contained = missing.filter((find) => containers.has(find))
  const unknown = missing.filter((find) => !containers.has(find) && !isSeen(find))
  const interrupted = missing.filter((find) => !contained.includes(find) && !unknown.includes(find))
  if (contained.length > 0)
    obstacles.add(
      `${contained.map(quoteWithContainer).join(', ')} only occurs inside longer numbers or addresses. Give all of it to find.`,
    )
  if (unknown.length > 0) obstacles.add(`${quoteTexts(unknown)} was not found.`)
  if (interrupted.length > 0)
    obstacles.add(
      `${quoteTexts(interrupted)} contains a field, line break, new paragraph, tab, inserted symbol, formula or image, which can’t be replaced. Replace the text before and after it separately.`,
    )

  const isUnreachable = (one: Replacement) =>
    unreachable.some((text) => findMatches(text, one).some((match) => !isPartOfWord(match)))
  const remaining = replacements.filter((one) => one.find !== one.replace && isUnreachable(one)).map(({ find }) => find)
  if (remaining.some((find) => missing.includes(find))) obstacles.add(describeUnreachableTexts(remaining))

  for (const find of remaining) report.mention('unreachable', find)
  for (const find of containers.keys()) report.mention('unchangedParts', quoteWithContainer(find))
  for (const find of found) {
    const parts = findInterrupted(find)
    if (parts) report.mention('interrupted', `"${find}" (as ${quoteTexts(parts)})`)
    if (!replaced.has(find)) report.mention('onlyInLongerTexts', find)
  }
}

/**
 * Returns the text of a paragraph as users see it, with all matches blanked out. In parts that no match can contain,
 * spaces are replaced with `GAP_CHARACTER`.
 */
function textWithoutMatches({ pieces, text, matches }: Paragraph): string {
  const signs = text.split('')
  for (const { from, to } of matches) signs.fill('\0', from, to)
  const texts = pieces.map(({ from, to, seen }) => {
    const left = signs.slice(from, to).join('')
    return left === GAP_CHARACTER ? `${GAP_CHARACTER}${seen.replace(/\s+/g, GAP_CHARACTER)}${GAP_CHARACTER}` : left
  })
  return texts.join('')
}

/**
 * Returns a function that finds text that no match can contain because something interrupts it, such as a line break in
 * a name on a cover. The function returns the parts between the interruptions.
 */
function createInterruptedTextFinder(paragraphs: Paragraph[]): (find: string) => string[] | undefined {
  const shown = paragraphs.filter(({ element }) => !isSecondCopy(element))
  const document = toSearchableText(shown.map(textWithoutMatches).join(GAP_CHARACTER))
  const wordSign = `[${SPACED_SCRIPTS}\\p{N}]`
  return (find) => {
    const words = toSearchableText(find).trim().split(/\s+/).map(escapeRegExp)
    if (words.length < 2 || !hasWords(find)) return undefined
    const pattern = new RegExp(`(?<!${wordSign})${words.join(`[\\s${GAP_CHARACTER}]+`)}(?!${wordSign})`, 'gu')
    const [found] = Array.from(document.matchAll(pattern), ([text]) => text).filter((text) =>
      text.includes(GAP_CHARACTER),
    )
    return found?.split(GAP_CHARACTER).flatMap((part) => part.trim() || [])
  }
}
