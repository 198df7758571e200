/** What percent signs stand for in a part of an address. Text that only looks encoded stays as it is. */
export function decodedUri(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
