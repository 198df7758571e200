/** An absolute path begins a word: the rest of a relative one or of an address is none. */
const ABSOLUTE = /(?<![^\s"'`(=<>:;,|&[{])\/(?!\/)[^\s"'`]{2,}/

/** The first absolute path that a command names, without the marks that a sentence adds to its end. */
export const absolutePathIn = (text: string): string | null => ABSOLUTE.exec(text)?.[0].replace(/[:;,.)]+$/, '') ?? null
