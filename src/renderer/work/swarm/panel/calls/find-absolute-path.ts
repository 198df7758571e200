/** Only matches at the start of a word. Otherwise, the rest of a relative path or a web address would match too. */
const ABSOLUTE_PATH = /(?<![^\s"'`(=<>:;,|&[{])\/(?!\/)[^\s"'`]{2,}/

/** Returns the first absolute path in a command, without the punctuation that ends a sentence. */
export const findAbsolutePath = (text: string): string | null =>
  ABSOLUTE_PATH.exec(text)?.[0].replace(/[:;,.)]+$/, '') ?? null
