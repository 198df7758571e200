import { TRACKED_REMARK, UNTRACKED_REMARK } from '../word/tracked-changes.ts'

const MAX_NAMED_TEXTS = 20
/**
 * How many texts that lost their formatting are listed. Higher than `MAX_NAMED_TEXTS`, because the agent has to repeat
 * the replacement for each of these texts.
 */
const MAX_UNFORMATTED_TEXTS = 100

export const quoteTexts = (texts: string[]): string => texts.map((text) => `"${text}"`).join(', ')

const quoteSome = (texts: string[], most = MAX_NAMED_TEXTS) =>
  `${quoteTexts(texts.slice(0, most))}${texts.length > most ? ' and more' : ''}`

export const describeUnreachableTexts = (texts: string[]): string =>
  `These texts remain in a chart, diagram or slide master, which this tool can’t change: ${quoteTexts(texts)}. Tell the user.`

/** The remarks about replacements, in the order in which they are returned. Each lists the texts that it applies to. */
const REMARKS = {
  lostFormatting: (texts) =>
    `These texts have lost their formatting, such as bold or a link, because it was unclear which new words should have it: ${quoteSome(texts, MAX_UNFORMATTED_TEXTS)}. To keep it, start again with the old file, and mark the same words in both texts, as **word** or [word](address). If you did that, or have no old file, tell the user.`,
  /** The texts are already quoted, with the longer number or address. */
  unchangedParts: (texts) => `${texts.join(', ')} was not replaced inside longer numbers or addresses.`,
  unchangedWords: (words) =>
    `Longer words that contain the text were not changed: ${quoteSome(words)}. To change them too, replace the whole words.`,
  partlyChangedWords: (words) => `Longer words were changed in part: ${quoteSome(words)}.`,
  stylesOfNewLines: (styles) =>
    `New lines belong to the paragraph of the replaced text, so they all have its style (${quoteTexts(styles)}), but no bullet or number of their own. If they should look like normal text, add them after a sentence that does.`,
  addedBeforeNotes: (texts) =>
    `The new text after these sentences is before their footnotes: ${quoteSome(texts)}. To put it after them, give both texts with the marks of the footnotes, such as [^1].`,
  deletedWithNotes: (texts) =>
    `The footnotes of these deleted texts remain, because this tool can’t delete them: ${quoteSome(texts)}. Tell the user.`,
  deletedWithReferences: (texts) =>
    `Cross-references to these deleted texts remain, and may now seem to mean others: ${quoteSome(texts)}. Change them, or tell the user.`,
  visibleMarks: (marks) =>
    `Marks only work if the old text has the same ones, so these are visible as plain text: ${quoteTexts(marks)}.`,
  /** The texts are already quoted, with their parts. */
  interrupted: (texts) =>
    `These texts were not replaced where a line break, tab, field, image or new paragraph splits them: ${texts.slice(0, MAX_NAMED_TEXTS).join(', ')}. Replace the parts separately, or tell the user.`,
  unreachable: describeUnreachableTexts,
  onlyInLongerTexts: (texts) => `${quoteTexts(texts)} only occurred inside longer texts that were replaced.`,
  followers: ([count]) => `Other places that also changed, because they show the same data: ${count}.`,
  outdatedLinks: (texts) =>
    `These links still lead to their old address: ${quoteSome(texts)}. To change it, replace the text with [text](new address).`,
  locked: (texts) => `These were changed although they are locked in Word: ${quoteTexts(texts)}.`,
  tracked: () => TRACKED_REMARK,
  openChanges: () => UNTRACKED_REMARK,
  untrackedFields: (texts) => `These changes aren’t tracked, because they are in fields: ${quoteTexts(texts)}.`,
} satisfies Record<string, (texts: string[]) => string>

/** Collects the results of all replacements, and the remarks for the caller. */
export class ReplacementReport {
  /**
   * The reasons why nothing can be changed. The caller gets all of them at once, because it may have to send a hundred
   * replacements again.
   */
  readonly obstacles = new Set<string>()
  /** In how many places text was replaced. */
  changes = 0
  /** The texts to find that were found, even if only inside longer texts that were replaced. */
  readonly found = new Set<string>()
  /** The texts to find that were replaced, or that helped to find the counterpart of formatted text. */
  readonly replaced = new Set<string>()
  /** By text to find: in how many places it was replaced. */
  readonly places = new Map<string, number>()
  /** By text to find: a longer number or address that contains the text, and stays unchanged. */
  readonly containers = new Map<string, string>()
  /** The texts to find that stay in linked addresses. They are no reason to refuse the other changes. */
  readonly inAddresses = new Set<string>()
  readonly #remarks = new Map<string, Set<string>>()

  /** Adds a text to a remark. Remarks about the whole document have none. */
  mention(remark: keyof typeof REMARKS, text = ''): void {
    this.#remarks.set(remark, (this.#remarks.get(remark) ?? new Set()).add(text))
  }

  listRemarks = (): string[] =>
    Object.entries(REMARKS).flatMap(([remark, describe]) => {
      const texts = this.#remarks.get(remark)
      return texts ? describe([...texts]) : []
    })
}
