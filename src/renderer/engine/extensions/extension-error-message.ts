/** Longer than that it is a report, not a sentence. */
const LONGEST = 200

/** What a person reads when something about an extension failed: the error's own text when it is a sentence. */
export function extensionErrorMessage(error: string, fallback: string): string {
  const text = error.trim()
  return text && text.length <= LONGEST && !/[\n{}]/.test(text) ? text : fallback
}
