/** Characters that nobody sees but a model reads. */
const HIDDEN = /[\u{E0000}-\u{E007F}\u200B-\u200F\u202A-\u202E\u2060-\u2064\u2066-\u2069]/gu

export const hasHiddenCharacters = (value: object) => JSON.stringify(value).search(HIDDEN) >= 0

/** A copy in which no text and no key has them. */
export const withoutHiddenCharacters = <T extends object | string>(value: T): T =>
  JSON.parse(JSON.stringify(value).replace(HIDDEN, ''))
