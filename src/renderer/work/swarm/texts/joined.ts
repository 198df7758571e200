/** Those parts that say something, with the separator between them. */
export const joined = (separator: string, ...parts: (string | false | null | undefined)[]) =>
  parts.filter(Boolean).join(separator)

/** The texts as numbered lines. */
export const numbered = (texts: readonly string[]) => texts.map((text, at) => `${at + 1}. ${text}`).join('\n')

/** The engine's word for a thing as a person writes it. */
export const spaced = (word: string) => word.replaceAll('_', ' ')
