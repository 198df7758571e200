const capitalized = (word: string) => word.charAt(0).toUpperCase() + word.slice(1)

/** A name made of parts, as a title: "my_tool-box" reads My Tool Box. */
export const titleCaseWords = (text: string) => text.split(/[-_]/).map(capitalized).join(' ')

/** The same for texts that may be written anyhow: "SOME  odd-TEXT" reads Some Odd Text. */
export const toTitleWords = (text: string) =>
  text
    .split(/[-_\s]+/)
    .filter(Boolean)
    .map((word) => capitalized(word.toLowerCase()))
    .join(' ')

/** The beginning of a text for which there is too little room. */
export const shortened = (text: string, most: number, mark = '...') =>
  text.length > most ? text.slice(0, most) + mark : text
