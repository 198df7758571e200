const NAMED_LETTERS = 12

export function refuseUnset(letters: string[], reason: string, advice: string): void {
  if (letters.length === 0) return
  const code = (letter: string) => letter.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')
  const named = letters.slice(0, NAMED_LETTERS).map((letter) => `${letter} (U+${code(letter)})`)
  const more = letters.length > NAMED_LETTERS ? ` and ${letters.length - NAMED_LETTERS} more` : ''
  throw new Error(
    `Nothing was saved: these letters could not be set, since ${reason}: ${named.join(', ')}${more}. ${advice}`,
  )
}
