/** Some editors begin a file with a byte order mark. */
export const parseJson = (text: string) => JSON.parse(text.startsWith('\uFEFF') ? text.slice(1) : text)

/** The value that a text of JSON stands for; nothing when it is no JSON. */
export function parsedJson(text: string): unknown {
  try {
    return parseJson(text)
  } catch {
    return undefined
  }
}
