/** The value that a text of JSON stands for; nothing when it is no JSON. Some editors begin a file with a byte order mark. */
export function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text.startsWith('\uFEFF') ? text.slice(1) : text)
  } catch {
    return undefined
  }
}
