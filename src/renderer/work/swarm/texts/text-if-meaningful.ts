/** Returns the text, or an empty string if the text is too short or too cryptic to mean anything to the user. */
export function textIfMeaningful(text: string) {
  const trimmed = text.trim()
  return trimmed.length >= 8 && /[a-z]{3}/i.test(trimmed) ? trimmed : ''
}
