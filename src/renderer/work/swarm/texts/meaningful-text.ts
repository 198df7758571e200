/** The text, unless it is too short or too odd to tell a person anything. */
export function meaningfulText(text: string) {
  const trimmed = text.trim()
  return trimmed.length >= 8 && /[a-z]{3}/i.test(trimmed) ? trimmed : ''
}
