/** Tells whether some page's source carries a word in `data-tour`, or a test id. */
export function readPageAnchors(): { hasWord(word: string): boolean; hasTestId(id: string): boolean }
