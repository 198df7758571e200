export const capitalized = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)
const titled = (word: string) => capitalized(word.toLowerCase())

/** A name made of parts, as a title: "my_tool-box" reads My Tool Box. */
export const titleCaseWords = (text: string) => text.split(/[-_]/).map(capitalized).join(' ')

/** The same for texts that may be written anyhow: "SOME  odd-TEXT" reads Some Odd Text. */
export const toTitleWords = (text: string) =>
  text
    .split(/[-_\s]+/)
    .filter(Boolean)
    .map(titled)
    .join(' ')

/** `tool_name` or `TOOL_NAME` as a person would write it: Tool Name. */
export const snakeToTitle = (text: string) => text.split('_').map(titled).join(' ')
