/** Joins the parts that aren't empty. */
export const joinNonEmpty = (separator: string, ...parts: (string | false | null | undefined)[]) =>
  parts.filter(Boolean).join(separator)

/** Returns the texts as numbered lines. */
export const formatNumberedLines = (texts: readonly string[]) =>
  texts.map((text, at) => `${at + 1}. ${text}`).join('\n')

/** Turns the engine's name for something into separate words. */
export const underscoresToSpaces = (word: string) => word.replaceAll('_', ' ')
