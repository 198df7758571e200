/** Anything longer is a report, not a sentence. */
const MAX_LENGTH = 200

/** What to tell the user if something about an extension failed: the error's own text, if it's a sentence. */
export function extensionErrorMessage(error: string, fallback: string): string {
  const text = error.trim()
  return text && text.length <= MAX_LENGTH && !/[\n{}]/.test(text) ? text : fallback
}
