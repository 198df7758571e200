/** A longer string is shown by its beginning and its end, and opened to be read. */
const JSON_VIEW_LONG_STRING = 180
const JSON_VIEW_HEAD = 96
const JSON_VIEW_TAIL = 56

/** What a session's export says, and the text that is copied. Fails when it is no JSON. */
export function parseSessionJson(text: string): { value: unknown; pretty: string } {
  const value: unknown = JSON.parse(text)
  return { value, pretty: JSON.stringify(value, null, 2) }
}

export const isLongString = (text: string) => text.length > JSON_VIEW_LONG_STRING

export const shownString = (text: string): string =>
  JSON.stringify(isLongString(text) ? `${text.slice(0, JSON_VIEW_HEAD)} ... ${text.slice(-JSON_VIEW_TAIL)}` : text)

/** Where a value is found, as a program would write it. */
export function childPath(parent: string, key: string, isInArray: boolean): string {
  if (isInArray) return `${parent}[${key}]`
  return /^[A-Za-z_$][\w$]*$/.test(key) ? `${parent}.${key}` : `${parent}[${JSON.stringify(key)}]`
}
